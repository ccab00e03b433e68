import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const LONGEST_ANSWER_MS = 10_000;

/** What a program prints that looks something up. One that hangs is given up, also where its driver keeps it alive. */
export async function outputOf(
  program: string,
  args: readonly string[],
  environment: Readonly<Record<string, string>> = {},
): Promise<string> {
  const { stdout } = await promisify(execFile)(program, args, {
    env: { ...process.env, ...environment },
    signal: AbortSignal.timeout(LONGEST_ANSWER_MS),
    killSignal: 'SIGKILL',
    windowsHide: true,
  });
  return stdout;
}
