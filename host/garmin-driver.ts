import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import { outputOf } from './program-output';

/** How the host reaches the receivers behind Garmin's driver for Windows. */
export interface GarminDriver {
  /** The system's names of those that are plugged in. */
  list(): Promise<readonly string[]>;
  /** A program that writes what a receiver sends, after it has made these requests, until its input is closed. */
  open(device: string, requests: readonly Uint8Array[]): ChildProcessWithoutNullStreams;
}

const DEVICE_CLASS = 'HKLM\\SYSTEM\\CurrentControlSet\\Control\\DeviceClasses\\{2c9c45c2-8e7d-4c08-a12d-816bbae722c0}';

export const WINDOWS_GARMIN: GarminDriver = {
  async list() {
    try {
      return pluggedIn(await outputOf('reg.exe', ['query', DEVICE_CLASS, '/s']));
    } catch {
      // A computer on which there never was one.
      return [];
    }
  },
  open(device, requests) {
    const script = Buffer.from(RELAY, 'utf16le').toString('base64');
    return spawn('powershell.exe', ['-NoProfile', '-NonInteractive', '-EncodedCommand', script], {
      windowsHide: true,
      env: {
        ...process.env,
        GARMIN_DEVICE: device,
        GARMIN_REQUESTS: requests.map((request) => Buffer.from(request).toString('base64')).join(' '),
      },
    });
  },
};

/** The registry keeps every device that it has ever seen, and marks those that are there. */
export function pluggedIn(registry: string): readonly string[] {
  const devices: string[] = [];
  let device = '';
  for (const line of registry.split(/\r?\n/)) {
    const [, name, value = ''] = /^\s+(\w+)\s+REG_\w+\s+(.*)$/.exec(line) ?? [];
    if (name === 'SymbolicLink') device = value;
    if (name === 'Linked' && Number(value) === 1) devices.push(device);
  }
  return devices;
}

/**
 * Garmin's driver is talked to by system calls that Node.js doesn't have. Every Windows has a compiler for this; and as
 * a process of its own it can wait for a receiver as long as it likes.
 */
const RELAY = `$ErrorActionPreference = 'Stop'
Add-Type -TypeDefinition @'
using System;
using System.ComponentModel;
using System.IO;
using System.Runtime.InteropServices;
using System.Threading;
using Microsoft.Win32.SafeHandles;

public static class GarminRelay {
  const uint AsyncIn = 0x222140;

  [DllImport("kernel32.dll", CharSet = CharSet.Unicode, SetLastError = true)]
  static extern SafeFileHandle CreateFileW(string path, uint access, uint share, IntPtr security, uint how, uint flags, IntPtr template);
  [DllImport("kernel32.dll", SetLastError = true)]
  static extern bool DeviceIoControl(SafeFileHandle device, uint code, IntPtr input, int inputSize, byte[] output, int size, out int count, IntPtr overlapped);
  [DllImport("kernel32.dll", SetLastError = true)]
  static extern bool ReadFile(SafeFileHandle device, byte[] bytes, int size, out int count, IntPtr overlapped);
  [DllImport("kernel32.dll", SetLastError = true)]
  static extern bool WriteFile(SafeFileHandle device, byte[] bytes, int size, out int count, IntPtr overlapped);

  public static void Run(string path, string[] requests) {
    // Waiting for the receiver can't be broken off, so the station ends this by closing its side.
    new Thread(() => { Console.OpenStandardInput().ReadByte(); Environment.Exit(0); }) { IsBackground = true }.Start();
    var device = CreateFileW(path, 0xC0000000, 0, IntPtr.Zero, 3, 0, IntPtr.Zero);
    if (device.IsInvalid) throw new Win32Exception();
    var station = Console.OpenStandardOutput();
    for (var sent = 0; ; ) {
      // The first request opens the session; the others wait for its answer.
      for (var until = sent == 0 ? 1 : requests.Length; sent < until; sent++) {
        var request = Convert.FromBase64String(requests[sent]);
        int written;
        Check(WriteFile(device, request, request.Length, out written, IntPtr.Zero));
      }
      var packet = Next(device);
      station.Write(packet, 0, packet.Length);
      station.Flush();
    }
  }

  // Small packets come by themselves. For large ones, a small one tells that they can be fetched.
  static byte[] Next(SafeFileHandle device) {
    var packet = new MemoryStream();
    var part = new byte[64];
    int count;
    do {
      Check(DeviceIoControl(device, AsyncIn, IntPtr.Zero, 0, part, part.Length, out count, IntPtr.Zero));
      packet.Write(part, 0, count);
    } while (count == part.Length);
    var small = packet.ToArray();
    if (small.Length < 12 || small[0] != 0 || small[4] != 2) return small;
    var large = new MemoryStream();
    var piece = new byte[4096];
    for (;;) {
      Check(ReadFile(device, piece, piece.Length, out count, IntPtr.Zero));
      if (count == 0) return large.ToArray();
      large.Write(piece, 0, count);
    }
  }

  static void Check(bool done) {
    if (!done) throw new Win32Exception();
  }
}
'@
[GarminRelay]::Run($env:GARMIN_DEVICE, $env:GARMIN_REQUESTS.Split(' '))
`;
