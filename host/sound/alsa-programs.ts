import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import type { DesktopAudioDevice } from '../../links/sound/desktop-modem';
import { outputOf } from '../program-output';
import { SAMPLE_RATE, type SoundSystem } from './sound-system';

/** "-q" because what they say at their start would pass for the reason of their end. */
const SOUND = ['-q', '-t', 'raw', '-f', 'S16_LE', '-c', '1', '-r', `${SAMPLE_RATE}`];
/** Short periods, so that a packet's end is heard before others begin to send. */
const PERIODS = ['--period-time=20000', '--buffer-time=500000'];

/** ALSA's own programs come with nearly every Linux system, and need no sound library in the host. */
export const ALSA: SoundSystem = {
  missingPackage() {
    const folders = (process.env.PATH ?? '').split(delimiter);
    const isThere = (program: string) => folders.some((folder) => existsSync(join(folder, program)));
    return isThere('arecord') && isThere('aplay') ? null : 'alsa-utils';
  },
  async list() {
    const [inputs, outputs] = await Promise.all([listWith('arecord'), listWith('aplay')]);
    return { inputs, outputs };
  },
  record: ({ id }) => run('arecord', ...PERIODS, '-D', id),
  play: ({ id }) => run('aplay', '-D', id),
  standBy: () => ({ ready: async () => {}, end() {} }),
  areOnOneCard(one, other) {
    const card = cardOf(one);
    return card !== undefined && card === cardOf(other);
  },
  connectionOf(device) {
    try {
      return readFileSync(`/proc/asound/${cardOf(device)}/usbbus`, 'utf8');
    } catch {
      // Only USB cards have such a file.
      return '';
    }
  },
  withoutCard: 'No such file or directory',
};

function cardOf({ id }: DesktopAudioDevice): string | undefined {
  return /CARD=([^,]+)/.exec(id)?.[1];
}

/** Their messages are read by program. */
const IN_ENGLISH = { LC_ALL: 'C' };

function run(program: string, ...options: readonly string[]): ChildProcessWithoutNullStreams {
  return spawn(program, [...SOUND, ...options], { env: { ...process.env, ...IN_ENGLISH } });
}

async function listWith(program: string): Promise<readonly DesktopAudioDevice[]> {
  const listing = await outputOf(program, ['-l'], IN_ENGLISH).catch((error: unknown) => {
    if (ALSA.missingPackage() !== null) throw error;
    // Without any sound card it fails.
    return '';
  });
  const cards = listing.matchAll(/^card \d+: (\S+) \[(.*?)\], device (\d+): .*\[(.*?)\]$/gm);
  // By name: the cards' numbers change with the order in which they are plugged in.
  return [...cards].map(([, card, name, device, part]) => ({
    id: `plughw:CARD=${card},DEV=${device}`,
    name: part === '' || part === name ? `${name}` : `${name}, ${part}`,
  }));
}
