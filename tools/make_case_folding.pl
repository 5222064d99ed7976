#!/usr/bin/perl
# Writes src/bse/case_folding_table.inc: the simple case folding of UTF-16 units, for characters of Unicode 5.1 and earlier.
use strict;
use warnings;
use Unicode::UCD qw(casefold charprop);

print "// Written by tools/make_case_folding.pl: unit and folded unit, ascending.\n";
my $line = '';
for my $unit (0 .. 0xD7FF, 0xE000 .. 0xFFFF) {
  my $fold = casefold($unit) or next;
  my $simple = $fold->{simple} or next;
  my $folded = hex $simple;
  next if $folded == $unit || $folded > 0xFFFF;
  my $old = 1;
  for my $each ($unit, $folded) {
    my $age = charprop($each, 'Age');
    $age =~ s/^V//;
    $age =~ tr/_/./;
    $old = 0 if $age eq 'Unassigned' || $age > 5.1;
  }
  next unless $old;
  my $item = sprintf '{0x%04X, 0x%04X},', $unit, $folded;
  if (length($line) + length($item) + 1 > 118) {
    print "$line\n";
    $line = '';
  }
  $line .= ($line eq '' ? '' : ' ') . $item;
}
print "$line\n";
