import { asError } from '../../foundation/as-error';
import { formatBytes } from '../../foundation/file-kinds';
import { noteApp } from '../../foundation/logs/app-log';
import { noteLink } from '../../foundation/logs/link-journal';
import type { RadioFilesRuntime, ReceivedFile } from '../features/radio-files';
import type { Holdings } from '../holdings';

const SWEEP_MS = 60_000;
const SAVE_AGAIN_MS = 60_000;

/** Lets files travel by radio and tells the operator of them. Answers how to end that; null where nothing can begin. */
export function runRadioFiles(
  engine: Holdings,
  hold: (runtime: RadioFilesRuntime | null) => void,
): (() => void) | null {
  const { hub, notifications, background } = engine;
  const feature = engine.features.radioFiles;
  if (!feature) return null;
  const over = new AbortController();
  /** The offers that have a notification. */
  const offered = new Set<string>();
  let runtime: RadioFilesRuntime | null = null;

  const sweepOffers = () => {
    for (const id of runtime?.offersToDismiss(offered, engine.now()) ?? []) {
      engine.detach('files.offerDismiss', () => notifications.dismissFileOffer(id));
    }
  };
  const receive = (file: ReceivedFile, channelId: string) => {
    const receivedAt = engine.now();
    const savedId = `${receivedAt}-${file.id.replace(/[^A-Za-z0-9]/g, '')}`;
    const { from, name, body } = file;
    // Its sender knows that it has arrived and won't send it again, so it waits here until there is room for it.
    const save = async (isFirst: boolean) => {
      try {
        await feature.save({ ...file, savedId, receivedAt, channelId });
      } catch (error) {
        engine.after(SAVE_AGAIN_MS, () => engine.detach('files.save', () => save(false)));
        if (!isFirst) return;
        noteApp('files', `${name} from ${from} could not be saved, next try in a minute: ${asError(error).message}`);
        await notifications.notifyFileUnsaved(from, name);
        return;
      }
      await notifications.notifyFileReceived(from, name, formatBytes(body.length), savedId);
    };
    return save(true);
  };

  engine.detach('files.start', async () => {
    const started = await feature.start(
      {
        hub,
        timing: engine.timing,
        callsign: () => engine.config.callsign,
        note: (text) => noteApp('files', text),
        noteLink,
        holdTimers: (on) => background.holdEngineTimers(on, 'radio-files'),
        onOffer: ({ id, from, name, size }) => {
          offered.add(id);
          engine.detach('files.offer', () => notifications.notifyFileOffer(id, from, name, formatBytes(size)));
        },
        onAutoAccepted: ({ from, name }) =>
          engine.detach('files.receiving', () => notifications.notifyFileReceiving(from, name)),
        onSendOutcome: ({ title, body }) =>
          engine.detach('files.outcome', () => notifications.notifyFileSendOutcome(title, body)),
        onReceived: (file, channelId) => engine.detach('files.save', () => receive(file, channelId)),
        onChange: sweepOffers,
      },
      over.signal,
    );
    if (over.signal.aborted) {
      started.stop();
      return;
    }
    runtime = started;
    hold(runtime);
  });
  const endSweep = engine.every(SWEEP_MS, 'files.sweep', sweepOffers);
  const endTicks = background.onBackgroundLinkTick(() => runtime?.tick());

  return () => {
    over.abort();
    endSweep();
    endTicks();
    hold(null);
    runtime?.stop();
  };
}
