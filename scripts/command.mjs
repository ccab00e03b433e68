/** A failure that is told in one sentence, and ends the command. */
export class Failure extends Error {}

/** Runs a command's steps. The exit code is 1 after a failure, and what the steps answer otherwise. */
export async function command(steps) {
  try {
    process.exitCode = (await steps()) ?? 0;
  } catch (error) {
    if (!(error instanceof Failure)) throw error;
    console.error(error.message);
    process.exitCode = 1;
  }
}
