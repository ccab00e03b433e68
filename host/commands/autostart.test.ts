import { expect, test } from 'vitest';
import { loginEntry } from './autostart';

/** What a shell, a desktop entry, XML or a batch file would each take for something else. */
const COMMAND = ['/opt/node', '/home/a "b"/100% $HOME/`c`/d\\e', '--data=/srv/<R&D>', '--data=D:\\'];

test.each<[NodeJS.Platform, string]>([
  [
    'linux',
    String.raw`Exec="/opt/node" "/home/a \\"b\\"/100%% \\$HOME/\\${'`'}c\\${'`'}/d\\\\e" "--data=/srv/<R&D>" "--data=D:\\\\"`,
  ],
  ['darwin', '<string>--data=/srv/&lt;R&amp;D></string>'],
  ['win32', String.raw`/100%% $HOME/${'`'}c${'`'}/d\e" "--data=/srv/<R&D>" "--data=D:\\"`],
])('on %s a strange folder stays one argument of what is started', (platform, written) => {
  expect(loginEntry(platform, 'quilvane', COMMAND).text).toContain(written);
});
