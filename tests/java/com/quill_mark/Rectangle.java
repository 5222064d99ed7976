package com.quill_mark;

public record Rectangle(double left, double bottom, double right, double top) {}
