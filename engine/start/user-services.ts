import { loadUserServices as readUserServices } from '../../features/services/imported/user-services';
import { buildFacts } from '../../foundation/build-facts';
import type { AprsStore } from '../../storage';
import type { Holdings } from '../holdings';

/** Takes up the services that the user has added. Answers whether an older form of them was stored anew. */
export async function loadUserServices(engine: Holdings, { settings, repairs }: AprsStore): Promise<boolean> {
  const { appVersion } = buildFacts();
  const { services, issues, rewritten } = await readUserServices(settings, { appVersion });
  engine.publish({ userServices: services, serviceIssues: issues });
  await repairs.refileServiceThreads();
  return rewritten;
}
