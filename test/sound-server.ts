/*
 * Runs a private PulseAudio process and writes an ALSA configuration that leads two named devices
 * to it. The configuration exists from construction, but the devices work only between `start` and
 * `stop`. Everything lies in one temporary folder, which outlasts a stop, so that the same names
 * can come back with a new start; `remove` ends both.
 */
import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

/**
 * A missing program gives a null status instead of an exception, so this is false then.
 */
export const HAS_SOUND_SERVER = spawnSync('pulseaudio', ['--version']).status === 0;

/**
 * A sound server with two cards that exist nowhere else. As loud as life and as slow: what one of them plays, the other
 * one hears. Programs find them by the environment.
 */
export class SoundServer {
  readonly environment: Readonly<Record<string, string>>;
  private readonly folder = mkdtempSync(join(tmpdir(), 'sound-'));
  private readonly socket = join(this.folder, 'socket');
  private server: ChildProcess | null = null;

  constructor(one: string, other: string) {
    // The devices are crossed: `one` plays into sink `one` and records from the monitor of sink
    // `other`, and the reverse.
    const end = (device: string) => `{ type pulse server "unix:${this.socket}" device "${device}" }`;
    const config = [
      `pcm."${one}" { type asym playback.pcm ${end('one')} capture.pcm ${end('other.monitor')} }`,
      `pcm."${other}" { type asym playback.pcm ${end('other')} capture.pcm ${end('one.monitor')} }`,
      `pcm.!default ${end('one')}`,
    ];
    writeFileSync(join(this.folder, 'asound.conf'), config.join('\n'));
    this.environment = { ALSA_CONFIG_PATH: join(this.folder, 'asound.conf') };
  }

  async start(): Promise<void> {
    const modules = [
      `module-native-protocol-unix socket=${this.socket} auth-anonymous=1`,
      'module-null-sink sink_name=one rate=48000 channels=1',
      'module-null-sink sink_name=other rate=48000 channels=1',
    ];
    // With `-n` no default script is loaded, so the server has just the modules listed above.
    const options = [
      '-n',
      '--daemonize=no',
      '--use-pid-file=no',
      '--exit-idle-time=-1',
      '--realtime=no',
      '--disable-shm=yes',
    ];
    this.server = spawn('pulseaudio', [...options, ...modules.map((module) => `--load=${module}`)], {
      env: { ...process.env, HOME: this.folder, XDG_RUNTIME_DIR: this.folder },
      stdio: 'ignore',
    });
    // The socket file is the sign that the server takes connections.
    while (!existsSync(this.socket)) await sleep(20);
  }

  /** All cards are pulled out. */
  async stop(): Promise<void> {
    // Listens before the kill, so that the exit can't be missed. Without a server both steps are
    // skipped.
    const ended = this.server && once(this.server, 'exit');
    this.server?.kill('SIGKILL');
    await ended;
    // A killed server leaves its socket file behind, and the next `start` would take it for a
    // server that is already up.
    rmSync(this.socket, { force: true });
  }

  async remove(): Promise<void> {
    await this.stop();
    rmSync(this.folder, { recursive: true });
  }
}
