/*
 * Shows what the derived QRX state says about held messages, offers the commands that fetch or
 * list them, and has the switch for fetching without being asked. The state comes in as a prop and
 * is only read here: a press sends a command, and the screen changes once the answer has been
 * heard and the state derived anew. The switch is apart from that path, since it reads and writes
 * the engine's configuration.
 */
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { trackSettingChanged } from '../../../foundation/reports/analytics';
import { fonts, InfoTip, makeStyles, SectionHeading, TapSwitch, useNow, useShared, useTheme } from '../../../ui';
import { QrxAction } from './qrx-action';
import { type QrxState, type QrxWaiting, recentRelay } from './qrx-mailbox';
import type { QrxCommands } from './use-qrx-commands';

export const QRX_DOCS = 'aprs-services#missed-messages-qrx';

export interface QrxSectionProps {
  readonly state: QrxState;
  readonly commands: QrxCommands;
}

/** What waits at QRX, and how to have it sent. */
export function QrxMailboxSection({ state, commands }: QrxSectionProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const now = useNow(true);
  // registrationLine is null when the mailbox was inferred from some other answer, hence the
  // default text. inboxFullAt goes back to null only with an answer that nothing waits, so the
  // warning outlives a relay until such an answer comes. It is a time, so it is compared with null
  // and not tested for truth.
  const { registrationLine, inboxFullAt } = state;
  return (
    <>
      <SectionHeading
        label={t('qrx.mailbox.heading')}
        info={{ text: t('qrx.mailbox.info'), placement: 'qrx-mailbox', docs: QRX_DOCS }}
      />
      <View style={shared.block}>
        <View style={styles.registered}>
          <Text style={styles.dot}>●</Text>
          <Text style={[type.secondary, styles.shrinks]}>{registrationLine ?? t('qrx.registered.defaultLine')}</Text>
        </View>
        <Waiting state={state} />
        {inboxFullAt !== null && (
          <Text style={styles.warning}>{t('qrx.inboxFull', { age: relativeAgePhrase(inboxFullAt, now) })}</Text>
        )}
        <QrxAction commands={commands} command="relayall" label={t('qrx.pull.button')} main />
        <QrxAction commands={commands} command="inbox" label={t('qrx.checkMailbox.button')} />
        <AutoPull />
      </View>
    </>
  );
}

/**
 * Chooses between four texts that don't all exclude each other. "Relayed 3 msgs." sets waiting to
 * null, so the relay stands alone; "No msgs waiting." two minutes later shows the empty mailbox
 * and the relay together. A count above zero hides the relay, and the unknown line is left for
 * when there is neither.
 */
function Waiting({ state }: { readonly state: QrxState }) {
  const { type } = useTheme();
  const t = useT();
  const now = useNow(true);
  // Compares the times of two messages and not the present time, so a relay with no later count
  // stays on the screen however old it gets.
  const relay = recentRelay(state);
  const { waiting } = state;
  return (
    <>
      {!waiting && !relay && <Text style={type.secondary}>{t('qrx.waiting.unknown')}</Text>}
      {waiting?.count === 0 && (
        <View>
          <Text style={type.bodyStrong}>{t('qrx.waiting.nothingTitle')}</Text>
          <Text style={type.secondary}>
            {t('qrx.waiting.nothingLine', { age: relativeAgePhrase(waiting.at, now), line: waiting.line })}
          </Text>
        </View>
      )}
      {waiting && waiting.count > 0 && <WaitingMessages waiting={waiting} />}
      {relay && (
        <View>
          <Text style={type.bodyStrong}>
            {t('qrx.waiting.relayed', { count: relay.count, age: relativeAgePhrase(relay.at, now) })}
          </Text>
          <Text style={type.secondary}>{t('qrx.waiting.relayedDetail')}</Text>
        </View>
      )}
    </>
  );
}

/**
 * Which fields are filled depends on the sentence that told. "QRX: 3 msgs from 2 stns. Send I"
 * gives count 3, stations 2 and no latestFrom; "New msg from N2CALL. 2 waiting. Send R or RLY"
 * gives count 2, latestFrom N2CALL and stations null; "Deleted. 1 msg left." gives the count
 * alone.
 */
function WaitingMessages({ waiting: { count, stations, latestFrom, at, line } }: { readonly waiting: QrxWaiting }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const now = useNow(true);
  // Null means that the sentence named no number of stations, which is not the same as zero.
  const from =
    stations === null ? t('qrx.waiting.suffixWaiting') : t('qrx.waiting.stationsPhrase', { count: stations });
  return (
    <View style={styles.waiting}>
      <Text style={styles.count}>{t('qrx.waiting.line', { count, stations: from })}</Text>
      {latestFrom !== null && <Text style={type.body}>{t('qrx.waiting.latestFrom', { callsign: latestFrom })}</Text>}
      <Text style={type.caption}>{t('qrx.waiting.asOf', { age: relativeAgePhrase(at, now) })}</Text>
      <Text selectable style={type.packet}>
        {line}
      </Text>
    </View>
  );
}

/** The station itself fetches, with or without a window. */
function AutoPull() {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // The switch shows the configured value and keeps no copy, so it moves only when the
  // configuration does.
  const isOn = useEngineValue(({ config }) => config.qrxAutoPull);
  // Called below as a plain function, so it must not depend on the engine as its this.
  const updateConfig = useEngineValue((engine) => engine.updateConfig);

  // The change is reported before the update has finished, and nothing here waits for the update:
  // its promise goes to detached under a name of its own.
  function change(qrxAutoPull: boolean) {
    trackSettingChanged('qrx_auto_pull', qrxAutoPull ? 'on' : 'off');
    detached(
      'qrx.autoPull',
      updateConfig(() => ({ qrxAutoPull })),
    );
  }

  return (
    <View style={styles.autoPull}>
      <View style={styles.texts}>
        <View style={styles.title}>
          <Text style={[type.bodyStrong, styles.shrinks]}>{t('qrx.autoPull.title')}</Text>
          <InfoTip label={t('qrx.autoPull.title')} placement="qrx-auto-pull" docs={QRX_DOCS}>
            {t('qrx.autoPull.info')}
          </InfoTip>
        </View>
        <Text style={type.secondary}>{t(isOn ? 'qrx.autoPull.on' : 'qrx.autoPull.off')}</Text>
      </View>
      <TapSwitch label={t('qrx.autoPull.title')} value={isOn} onChange={change} />
    </View>
  );
}

/**
 * Text in a row doesn't shrink by itself in React Native, so shrinks lets long lines wrap beside
 * the dot or the tip. Where a text style is spread, the colour has to follow it to win.
 */
const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  registered: { flexDirection: 'row', gap: 8 },
  dot: { ...type.secondary, color: stateColors.delivered },
  shrinks: { flexShrink: 1 },
  warning: { ...type.secondary, color: stateColors.failed },
  waiting: { gap: 3 },
  count: { fontFamily: fonts.heading, fontSize: 20, lineHeight: 25, color: colors.text },
  autoPull: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  texts: { flex: 1, minWidth: 0, gap: 1 },
  title: { flexDirection: 'row', alignItems: 'center', gap: 6 },
}));
