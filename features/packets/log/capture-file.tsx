/*
 * Lets the operator pick a recording and then either file it in the log or replay it. A pick puts
 * the parsed entries into the state of CaptureFile, and the facts, the import and the replay
 * controls are drawn only while that state is set. A finished import or a started replay clears it
 * again, whereas a failure leaves it in place for another try. Progress of an import stays in this
 * group, but outcomes go through the page's tell, and busy keeps the buttons disabled while an
 * action of the page runs.
 */
import { useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { spanLabel } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { DAY_MS } from '../../../foundation/time/durations';
import { timeOfDay } from '../../../foundation/time/timing';
import type { PacketLogReadResult } from '../../../storage';
import {
  ChoiceRow,
  GroupBody,
  makeStyles,
  SettingsGroup,
  SmallButton,
  useClock,
  useShared,
  useTheme,
  WideButton,
} from '../../../ui';
import { captureSpan, captureTimes, importOutcome, packetsLine } from './capture-texts';
import { MOST_PACKETS, pickCapture } from './packet-capture';
import type { PacketLogTools } from './packet-log-tools';

interface Capture extends PacketLogReadResult {
  readonly name: string | null;
}

interface Progress {
  readonly done: number;
  readonly total: number;
}

/**
 * Kept as text because they are the values of the choice row; onReplay turns the chosen one into a
 * number.
 */
const SPEEDS = ['1', '10', '60'] as const;

/** A recording from a file, to be filed as it is or watched as if it arrived now. */
export function CaptureFile(tools: PacketLogTools) {
  const { busy, run, tell } = tools;
  const { type } = useTheme();
  const t = useT();
  const startReplay = useEngineValue((engine) => engine.startReplay);
  const [capture, setCapture] = useState<Capture | null>(null);
  const [speed, setSpeed] = useState<(typeof SPEEDS)[number]>('10');
  const failed = (title: string, detail: string) => tell({ tone: 'error', title, detail });

  async function onPick() {
    tell(null);
    const { canceled, fileName, parsed, error } = await pickCapture();
    // Backing out of the picker leaves an earlier capture selected.
    if (canceled) return;
    // Without a parsed result there was no text to read. In the next case there was text, but the
    // reader refused it.
    if (!parsed) return failed(t('packetLog.readFailed'), error ?? '');
    if (parsed.error !== null) return failed(t('packetLog.notUsable'), parsed.error);
    // A file without any entries also replaces the earlier choice, and the group goes back to its
    // note.
    setCapture(parsed.entries.length > 0 ? { ...parsed, name: fileName } : null);
  }

  async function onReplay({ entries, name }: Capture) {
    const label = name ?? t('packetLog.capture');
    // The engine reports a problem as text and success as null. A rejection is turned into its
    // message, so both kinds of failure end in the same banner.
    const problem = await startReplay(entries, { label, speed: Number(speed) }).catch((error: Error) => error.message);
    if (problem !== null) return failed(t('packetLog.replayFailed'), problem);
    setCapture(null);
  }

  // Null for a capture with a single entry, which then gets the general detail text. Two entries
  // 120,000 ms apart give 120,000, shown as "2m".
  const span = capture && captureSpan(capture.entries);
  return (
    <SettingsGroup title={t('packetLog.section.capture')}>
      <GroupBody>
        <WideButton
          label={t('packetLog.choose')}
          busy={busy === 'pick'}
          disabled={busy !== null}
          onPress={() => void run('pick', onPick)}
        />
        {capture ? (
          <CaptureFacts capture={capture} />
        ) : (
          <Text style={type.caption}>{t('packetLog.noCapture.note')}</Text>
        )}
      </GroupBody>
      {capture && <CaptureImport capture={capture} tools={tools} onImported={() => setCapture(null)} />}
      {capture && (
        <ChoiceRow
          title={t('packetLog.replaySpeed')}
          detail={
            span === null
              ? t('packetLog.replaySpeed.detail')
              : t('packetLog.replaySpeed.span', { span: spanLabel(span) })
          }
          value={speed}
          options={SPEEDS.map((value) => ({ value, label: `${value}×` }))}
          onChange={setSpeed}
        />
      )}
      {capture && (
        <GroupBody>
          <WideButton
            label={t('packetLog.startReplay')}
            busy={busy === 'replay'}
            disabled={busy !== null}
            onPress={() => void run('replay', () => onReplay(capture))}
          />
          <Text style={type.caption}>{t('packetLog.replay.note')}</Text>
        </GroupBody>
      )}
    </SettingsGroup>
  );
}

interface CaptureImportProps {
  readonly capture: Capture;
  readonly tools: PacketLogTools;
  readonly onImported: () => void;
}

function CaptureImport({ capture: { name, entries }, tools, onImported }: CaptureImportProps) {
  const { busy, run, countAgain, tell } = tools;
  const { type } = useTheme();
  const t = useT();
  const { clock } = useClock();
  const importCapture = useEngineValue((engine) => engine.importCapture);
  const [progress, setProgress] = useState<Progress | null>(null);
  // A ref and not state, because the running import keeps the callback it was given at the start.
  // That callback must see a press that comes renders later.
  const isToStop = useRef(false);

  async function onImport() {
    tell(null);
    // After a failed import this component is still mounted, so a stop from the last run would
    // otherwise end the next one at once.
    isToStop.current = false;
    setProgress({ done: 0, total: entries.length });
    // A rejection becomes a result with nothing imported, so the code below handles one shape
    // only. An error that comes with some packets imported gets a title that says how many landed.
    const result = await importCapture(entries, {
      onProgress: (done, total) => setProgress({ done, total }),
      shouldStop: () => isToStop.current,
    }).catch((error: Error) => ({ imported: 0, unusable: 0, stopped: false, error: error.message }));
    // The count is renewed before the outcome is told, and also after a failure, since part of the
    // capture may be in the log by then.
    setProgress(null);
    await countAgain();

    const count = result.imported.toLocaleString();
    // Returns before onImported, so the capture stays selected.
    if (result.error !== null) {
      const title = result.imported > 0 ? t('packetLog.importedThenStopped', { count }) : t('packetLog.importFailed');
      return tell({ tone: 'error', title, detail: result.error });
    }
    // An import that the operator stopped counts as a success; only its title and detail differ.
    tell({
      tone: 'ok',
      title: t(result.stopped ? 'packetLog.stoppedAfter' : 'packetLog.imported', { count }),
      detail: importOutcome(result, captureTimes(entries, clock), t),
    });
    // Has to come last: the parent drops the capture, which takes this component off the page.
    onImported();
  }

  return (
    <GroupBody>
      {progress ? (
        <Importing
          {...progress}
          name={name}
          stop={() => {
            // Only raises the flag. The import ends when it next asks shouldStop.
            isToStop.current = true;
          }}
        />
      ) : (
        <WideButton
          label={t('packetLog.import')}
          disabled={busy !== null}
          onPress={() => void run('import', onImport)}
        />
      )}
      <Text style={type.caption}>{t('packetLog.import.note')}</Text>
      <SoonDeleted entries={entries} />
    </GroupBody>
  );
}

/** Warns that the log doesn't keep packets as old as some of these. */
function SoonDeleted({ entries }: Pick<Capture, 'entries'>) {
  const { type } = useTheme();
  const t = useT();
  const days = useEngineValue(({ config }) => config.packetLogDays);
  // The fallback to 0 never shows, because the next line returns when days is null, which means
  // that everything is kept.
  const keptFrom = timeOfDay() - (days ?? 0) * DAY_MS;
  // One old entry is enough. With 30 days, an entry from 60 days ago brings the warning and one
  // from yesterday doesn't. Entries without a time have 0 and are left out, or they would all look
  // ancient.
  if (days === null || !entries.some(({ at }) => at > 0 && at < keptFrom)) return null;
  // The same texts that label the retention choice further down the page, so the operator can find
  // it by name.
  const choice = { keep: t('packetLog.keep.packets'), all: t('packetLog.keep.all') };
  return <Text style={type.caption}>{t('packetLog.import.old', { count: days, ...choice })}</Text>;
}

/**
 * A capture that fills the limit exactly gets the note about the limit too, as its length can't
 * tell whether more was left in the file.
 */
function CaptureFacts({ capture: { name, entries, skipped } }: { readonly capture: Capture }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { clock } = useClock();
  // Null when the first or the last entry has no time; the line is then left out.
  const when = captureTimes(entries, clock);
  return (
    <View style={styles.facts}>
      <Text style={type.bodyStrong}>{name ?? t('packetLog.selectedCapture')}</Text>
      <Text style={type.caption}>{packetsLine(entries.length, captureSpan(entries), t)}</Text>
      {when !== null && <Text style={type.caption}>{t('packetLog.heard', { when })}</Text>}
      {entries.length === MOST_PACKETS && (
        <Text style={type.caption}>{t('packetLog.most', { count: MOST_PACKETS.toLocaleString() })}</Text>
      )}
      {skipped.length > 0 && <Text style={type.caption}>{t('packetLog.skipped', { count: skipped.length })}</Text>}
      <Text style={styles.warning}>{t('packetLog.captureWarning')}</Text>
    </View>
  );
}

interface ImportingProps extends Progress {
  readonly name: string | null;
  readonly stop: () => void;
}

function Importing({ name, done, total, stop }: ImportingProps) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  return (
    <View style={shared.rowTrailing}>
      <View style={shared.rowText}>
        <Text style={type.bodyStrong}>{t('packetLog.importing', { name: name ?? t('packetLog.capture') })}</Text>
        <Text style={type.caption}>
          {t('packetLog.importing.detail', { done: done.toLocaleString(), total: total.toLocaleString() })}
        </Text>
      </View>
      <SmallButton label={t('packetLog.stop')} onPress={stop} />
    </View>
  );
}

const useStyles = makeStyles(({ stateColors, type }) => ({
  facts: { gap: 2 },
  warning: { ...type.caption, color: stateColors.failed },
}));
