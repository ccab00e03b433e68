import type { HostBridge } from '../foundation/desktop';
import { reachHost } from './reach-station';

/** The host's commands and events in one of its windows. */
export const hostBridge: HostBridge = {
  async invoke(command, args) {
    const { services } = await reachHost();
    return services.bridge.invoke(command, args);
  },

  async listen(event, handler) {
    const { services, link } = await reachHost();
    let subscription = services.bridge.listen(event, handler);
    // A host that was started again knows nothing of what its windows listened to.
    const endFollowing = link.subscribe(() => {
      if (link.get().kind === 'attached') subscription = services.bridge.listen(event, handler);
    });
    await subscription;
    return () => {
      endFollowing();
      void subscription.then((end) => end());
    };
  },
};
