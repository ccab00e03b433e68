// Numbers as they stand in packets: a reader takes what it understands from the start of a field and stops at the
// first other character. A field that doesn't begin with a number gives null.

const DECIMAL_WITH_EXPONENT = /^ *([+-]?(?:[0-9]+(?:\.[0-9]*)?|\.[0-9]+)(?:[eE][+-]?[0-9]+)?)/;

export function readInteger(field: string): number | null {
  return readDigits(field, false);
}

export function readDecimal(field: string): number | null {
  return readDigits(field, true);
}

export function readDecimalWithExponent(field: string): number | null {
  const match = DECIMAL_WITH_EXPONENT.exec(field);
  return match && finite(Number(match[1]));
}

/** A weather report goes through here a dozen times, so this reads character by character. */
function readDigits(field: string, withPoint: boolean): number | null {
  let at = 0;
  while (field[at] === ' ') at++;
  const negative = field[at] === '-';
  if (negative || field[at] === '+') at++;
  let value = 0;
  let digits = 0;
  let divisor = 0;
  for (; at < field.length; at++) {
    const digit = field.charCodeAt(at) - 0x30;
    if (digit >= 0 && digit <= 9) {
      value = value * 10 + digit;
      divisor *= 10;
      digits++;
    } else if (withPoint && divisor === 0 && field[at] === '.') {
      divisor = 1;
    } else {
      break;
    }
  }
  if (digits === 0) return null;
  if (divisor > 1) value /= divisor;
  return finite(negative ? 0 - value : value);
}

function finite(value: number): number | null {
  return Number.isFinite(value) ? value : null;
}
