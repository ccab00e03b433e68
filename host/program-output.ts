import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { NoAnswer } from './answered';

const LONGEST_ANSWER_MS = 10_000;

/** What a program prints that looks something up. One that hangs is given up, also where its driver keeps it alive. */
export async function outputOf(
  program: string,
  args: readonly string[],
  environment: Readonly<Record<string, string>> = {},
): Promise<string> {
  const signal = AbortSignal.timeout(LONGEST_ANSWER_MS);
  try {
    const env = { ...process.env, ...environment };
    const options = { env, signal, killSignal: 'SIGKILL', windowsHide: true } as const;
    return (await promisify(execFile)(program, args, options)).stdout;
  } catch (error) {
    throw signal.aborted ? new NoAnswer() : error;
  }
}
