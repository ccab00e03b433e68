import { isRecord } from '../../foundation/json';
import { loadState, saveState } from '../../foundation/state/state-file';
import { Published, type Snapshot } from '../../seam/service';

const STATE_FILE = 'whats-new.json';

/** Which release notes this install has shown, in whichever window. */
export interface WhatsNewService {
  /** The ids of the entries; null while nothing was ever shown or passed over. */
  readonly seen: Snapshot<readonly string[] | null>;
  markSeen(ids: readonly string[]): Promise<void>;
}

const seen = new Published(loadState(STATE_FILE, readSeen));

export const whatsNewService: WhatsNewService = {
  seen,
  async markSeen(ids) {
    const all = [...new Set([...(seen.get() ?? []), ...ids])];
    seen.set(all);
    // Where that fails they show once more after the next start.
    saveState(STATE_FILE, { seen: all });
  },
};

function readSeen(state: unknown): readonly string[] | null {
  if (!isRecord(state) || !Array.isArray(state.seen)) return null;
  return state.seen.filter((id) => typeof id === 'string');
}
