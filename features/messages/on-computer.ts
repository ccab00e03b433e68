import { isDesktop } from '../../foundation/desktop';
import { mouseFirst } from '../../ui';

/** Whether texts speak of "this computer" where they would say "this phone". */
export function onComputer(): boolean {
  return isDesktop() || mouseFirst();
}
