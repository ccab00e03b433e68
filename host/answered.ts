const ANSWER_MS = 15_000;

export class NoAnswer extends Error {
  override readonly name = 'NoAnswer';
  constructor() {
    super('The device does not answer.');
  }
}

/**
 * Fails when the step takes too long. A driver that hangs never comes to an end, and some libraries stay silent when the
 * system refuses something at once.
 */
export async function answered<T>(step: Promise<T>, withinMs = ANSWER_MS): Promise<T> {
  let timer: ReturnType<typeof setTimeout>;
  const tooLate = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new NoAnswer()), withinMs);
  });
  return Promise.race([step, tooLate]).finally(() => clearTimeout(timer));
}
