import { buildFacts } from '../foundation/build-facts';
import type { AprsStore } from '../storage';
import type { Holdings } from './holdings';

/** Takes up the services that the user has added. Answers whether an older form of them was stored anew. */
export async function loadUserServices(engine: Holdings, { settings, messages }: AprsStore): Promise<boolean> {
  const { appVersion } = buildFacts();
  const { services, issues, rewritten } = await engine.features.services.loadUserServices(settings, { appVersion });
  engine.publish({ userServices: services, serviceIssues: issues });
  await messages.refileServiceThreads();
  return rewritten;
}
