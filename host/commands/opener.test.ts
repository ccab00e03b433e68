import { expect, test } from 'vitest';
import { openingCommand } from './opener';

test.each([
  ['https://club.example/?a=1&b=$(id)', 'linux', ['xdg-open', 'https://club.example/?a=1&b=$(id)']],
  ['mailto:n0call@club.example', 'darwin', ['open', 'mailto:n0call@club.example']],
  ['mailto:a" "calc.exe', 'win32', ['rundll32', 'url.dll,FileProtocolHandler', 'mailto:a%22%20%22calc.exe']],
] as const)('%s opens on %s as one argument', (address, platform, command) => {
  expect(openingCommand(address, platform)).toEqual(command);
});

test.each(['file:///etc/passwd', 'javascript:alert(1)', '-a Calculator', 'C:\\Windows\\calc.exe', ''])(
  '"%s" opens nothing',
  (address) => expect(() => openingCommand(address, 'linux')).toThrow('only http, https and mailto'),
);
