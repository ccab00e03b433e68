import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

/** Without it there are no pseudo terminals to serve as ports. */
export const HAS_SOCAT = spawnSync('socat', ['-V']).status === 0;

/** What a device says about itself at the port. */
export interface PluggedDevice {
  readonly vendorId: number;
  readonly productId: number;
  readonly manufacturer: string;
}

/** A USB port of this computer that leads to a TCP server, and that can be pulled out: a pseudo terminal by socat. */
export class SerialCable {
  private readonly folder = mkdtempSync(join(tmpdir(), 'serial-'));
  // Only what is called like a serial port is listed as one.
  readonly path = join(this.folder, 'ttyUSB99');
  private cable: ChildProcess | null = null;
  private isPluggedIn = false;

  /** Whether the computer has the port. */
  get isThere(): boolean {
    return this.isPluggedIn && existsSync(this.path);
  }

  /**
   * A folder with the command by which Linux lists the devices of a computer, and with none but this one in its list.
   * For the search path of a desktop host that runs in a process of its own.
   */
  deviceLister({ vendorId, productId, manufacturer }: PluggedDevice): string {
    const hex = (id: number) => id.toString(16).padStart(4, '0');
    const lines = [
      'P: /devices/serial',
      `N: ${this.path}`,
      `E: DEVNAME=${this.path}`,
      `E: ID_VENDOR_ENC=${manufacturer}`,
      `E: ID_VENDOR_ID=${hex(vendorId)}`,
      `E: ID_MODEL_ID=${hex(productId)}`,
    ].join('\n');
    writeFileSync(join(this.folder, 'udevadm'), `#!/bin/sh\n[ ! -e ${this.path} ] || echo '${lines}'\n`, {
      mode: 0o755,
    });
    return this.folder;
  }

  /** Completes when the port is there. */
  async plugInto(tcpPort: number): Promise<void> {
    this.isPluggedIn = true;
    const port = `PTY,link=${this.path},raw,echo=0,wait-slave,pty-interval=0.01`;
    const cable = spawn('socat', [port, `TCP:127.0.0.1:${tcpPort}`], { stdio: 'ignore' });
    this.cable = cable;
    // Whoever closes the port ends the pseudo terminal; the device stays where it is.
    cable.on('exit', () => {
      if (this.isPluggedIn && this.cable === cable) void this.plugInto(tcpPort);
    });
    while (!existsSync(this.path)) await sleep(5);
  }

  pullOut(): void {
    this.isPluggedIn = false;
    this.cable?.kill('SIGKILL');
    rmSync(this.path, { force: true });
  }

  throwAway(): void {
    this.pullOut();
    rmSync(this.folder, { recursive: true, force: true });
  }
}
