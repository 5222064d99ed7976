package com.quill_mark;

public record Point(double x, double y) {}
