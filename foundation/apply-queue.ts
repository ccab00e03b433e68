import { TaskQueue } from './task-queue';

/** Carries out one request at a time. Of several that wait, only the newest is; the others answer undefined. */
export interface ApplyQueue<Request, Result = void> {
  (request: Request): Promise<Result | undefined>;
  /** Runs in its turn whatever else is asked for. */
  exclusive<Done>(job: () => Promise<Done>): Promise<Done>;
}

export function createApplyQueue<Request, Result>(
  apply: (request: Request) => Promise<Result>,
): ApplyQueue<Request, Result> {
  const tasks = new TaskQueue();
  let newest = 0;
  const queue = (request: Request) => {
    const number = ++newest;
    return tasks.run(async () => (number === newest ? apply(request) : undefined));
  };
  return Object.assign(queue, { exclusive: <Done>(job: () => Promise<Done>) => tasks.run(job) });
}
