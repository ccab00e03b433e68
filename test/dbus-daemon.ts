import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

export const HAS_DBUS = spawnSync('dbus-daemon', ['--version']).status === 0;

const BUS_RULES = `<busconfig><listen>unix:path=SOCKET</listen><auth>EXTERNAL</auth>
<policy context="default"><allow send_destination="*" eavesdrop="true"/><allow receive_sender="*"/><allow own="*"/></policy></busconfig>`;

/** A D-Bus of a test's own, so that no real service of the machine hears of it. */
export class DbusDaemon {
  private readonly folder = mkdtempSync(join(tmpdir(), 'dbus-'));
  private daemon: ChildProcess | null = null;
  readonly address = `unix:path=${join(this.folder, 'socket')}`;

  async start(): Promise<void> {
    const rules = join(this.folder, 'bus.conf');
    const socket = join(this.folder, 'socket');
    rmSync(socket, { force: true });
    writeFileSync(rules, BUS_RULES.replace('SOCKET', socket));
    const daemon = spawn('dbus-daemon', [`--config-file=${rules}`, '--nofork', '--print-address']);
    this.daemon = daemon;
    await once(daemon.stdout, 'data');
  }

  /** It ends without a word to anybody, and there is a new one at the same address. */
  async crash(): Promise<void> {
    const ended = this.daemon && once(this.daemon, 'exit');
    this.daemon?.kill('SIGKILL');
    await ended;
    await this.start();
  }

  stop(): void {
    this.daemon?.kill();
    rmSync(this.folder, { recursive: true, force: true });
  }
}
