import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { DesktopSerialEntry } from '../links/desktop-serial';
import { FakeKissTnc } from './fake-kiss-tnc';

/** Without it there are no pseudo terminals to serve as ports. */
export const HAS_SOCAT = spawnSync('socat', ['-V']).status === 0;

/** A KISS TNC on a USB port that can be pulled out: socat leads a pseudo terminal to the fake TNC. */
export class SerialTnc extends FakeKissTnc {
  private readonly folder = mkdtempSync(join(tmpdir(), 'tnc-'));
  // Only what is called like a serial port is listed as one.
  private readonly path = join(this.folder, 'ttyUSB99');
  private cable: ChildProcess | null = null;
  private isPluggedIn = false;

  /** The computer's list of ports with this one in it, while it is plugged in. */
  readonly listPorts = async (): Promise<readonly DesktopSerialEntry[]> => {
    const entry = { port: this.path, kind: 'usb', vendorId: 0x1209, productId: 1, product: 'Mobilinkd TNC4' };
    return this.isPluggedIn && existsSync(this.path) ? [entry] : [];
  };

  /**
   * A folder with the command by which Linux lists the devices of a computer, and with none but this one in its list.
   * For the search path of a desktop host that runs in a process of its own.
   */
  deviceLister(): string {
    const entry = ['P: /devices/tnc', `N: ${this.path}`, `E: DEVNAME=${this.path}`, 'E: ID_VENDOR_ENC=Mobilinkd'];
    const lines = [...entry, 'E: ID_VENDOR_ID=1209', 'E: ID_MODEL_ID=0001'].join('\n');
    writeFileSync(join(this.folder, 'udevadm'), `#!/bin/sh\n[ ! -e ${this.path} ] || echo '${lines}'\n`, {
      mode: 0o755,
    });
    return this.folder;
  }

  /** Completes when the port is there. */
  async plugIn(): Promise<void> {
    this.isPluggedIn = true;
    const port = `PTY,link=${this.path},raw,echo=0,wait-slave,pty-interval=0.01`;
    const cable = spawn('socat', [port, `TCP:127.0.0.1:${this.port}`], { stdio: 'ignore' });
    this.cable = cable;
    // Whoever closes the port ends the pseudo terminal; the device stays where it is.
    cable.on('exit', () => {
      if (this.isPluggedIn && this.cable === cable) void this.plugIn();
    });
    while (!existsSync(this.path)) await sleep(5);
  }

  pullOut(): void {
    this.isPluggedIn = false;
    this.cable?.kill('SIGKILL');
    rmSync(this.path, { force: true });
  }

  override async start(): Promise<void> {
    await super.start();
    await this.plugIn();
  }

  override async stop(): Promise<void> {
    this.pullOut();
    await super.stop();
    rmSync(this.folder, { recursive: true, force: true });
  }
}
