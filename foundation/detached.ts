import { captureCrash } from './reports/crash-reports';

/** Lets a task run that nobody waits for and reports its failure. The place is a dotted name like "appMail.sync". */
export function detached(place: string, task: Promise<unknown> | null | undefined): void {
  task?.catch((error: unknown) => captureCrash(error, 'nonfatal', { where: place }));
}
