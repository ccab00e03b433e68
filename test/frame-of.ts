import { type Frame, parseTnc2 } from '../core';

/** The frame that a line of TNC2 text stands for. */
export function frameOf(line: string): Frame {
  const parsed = parseTnc2(line);
  if (!parsed.ok) throw new Error(`${parsed.error}: ${line}`);
  return parsed.value.frame;
}
