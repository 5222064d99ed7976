package com.quill_mark;

public record Size(double width, double height) {}
