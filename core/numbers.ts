// Numbers as they stand in packets: a reader takes what it understands from the start of a field and stops at the
// first other character, and a field that doesn't begin with a number gives null.

const INTEGER = /^ *([+-]?[0-9]+)/;
const DECIMAL = /^ *([+-]?(?:[0-9]+(?:\.[0-9]*)?|\.[0-9]+))/;
const DECIMAL_WITH_EXPONENT = /^ *([+-]?(?:[0-9]+(?:\.[0-9]*)?|\.[0-9]+)(?:[eE][+-]?[0-9]+)?)/;

export function readInteger(field: string): number | null {
  return read(INTEGER, field);
}

export function readDecimal(field: string): number | null {
  return read(DECIMAL, field);
}

export function readDecimalWithExponent(field: string): number | null {
  return read(DECIMAL_WITH_EXPONENT, field);
}

function read(form: RegExp, field: string): number | null {
  const match = form.exec(field);
  const value = match ? Number(match[1]) : Number.NaN;
  return Number.isFinite(value) ? value : null;
}
