/*
 * Checks where a typed text is split into host and port.
 */
import { expect, test } from 'vitest';
import { parseHostPort } from './host-port';

// An unusable port stays part of a plain host, but is dropped after a bracketed one.
test.each([
  [' tnc.local:8001 ', 'tnc.local', 8001],
  ['tnc.local', 'tnc.local', null],
  ['tnc.local:', 'tnc.local:', null],
  ['tnc.local:0', 'tnc.local:0', null],
  ['tnc.local:99999', 'tnc.local:99999', null],
  ['fe80::1', 'fe80::1', null],
  ['[fe80::1]:8001', '[fe80::1]', 8001],
  ['[fe80::1]:70000', '[fe80::1]', null],
])('"%s" is the host %s and the port %s', (typed, host, port) => expect(parseHostPort(typed)).toEqual({ host, port }));
