/*
 * Lets the user write, preview and send a call to a host, and shows the delivery of the last one.
 * The text starts from what was typed before, then the configured message, then the usual words;
 * its placeholders are filled in before it is compared and previewed. Once a call has been
 * acknowledged and its chase is still running, the form shrinks to one button, until the user asks
 * for another call or the text says something new. The tracker appears below the form only while
 * the chase is idle, because the chase card shows it in the other statuses.
 */
import { useRouter } from 'expo-router';
import { useState } from 'react';
import { Text } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { messageInThreadHref } from '../../../messaging/thread-routes';
import { deliverySentVia, type Message } from '../../../storage';
import { InfoTip, makeStyles, Touchable } from '../../../ui';
import { CommandPreview } from '../../delivery/command-preview';
import { DeliveryPips } from '../../delivery/delivery-pips';
import { deliveryStateLabel } from '../../delivery/delivery-texts';
import { OtaOutlineButton, OtaSectionLabel } from '../kit';
import { OtaCompose } from '../texts/compose';
import { fillIn } from '../texts/fill-ins';
import { addOtaSaved, OTA_MESSAGE_LIMIT, otaSavedFor } from '../texts/saved-messages';
import { useOtaFillValues } from '../texts/use-fill-values';
import { useOtaStyles } from '../use-ota-styles';
import { hasEnded } from './chase-position';
import { callWords } from './chase-state';
import type { Host } from './use-host';

const USUAL_WORDS = '73';

/** What was typed for each host, until the app is closed: people look at a host, go back and look again. */
const typedFor = new Map<string, string>();

/** Calls the host through the bot. */
export function CallSection({ host }: { readonly host: Host }) {
  const t = useT();
  const chaseMessage = useEngineValue(({ config }) => config.otaChaseMessage);
  const saved = useEngineValue(({ config }) => config.otaSavedMessages);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const watchStations = useEngineValue((engine) => engine.watchStations);
  const { callsign, bot, chase, facts, station, talk, now } = host;
  const { commands, manifest } = bot;
  // An emptied box is remembered as an empty string, which `??` keeps, so the configured message
  // does not come back. A blank configured message falls through to the usual words.
  const [text, setText] = useState(() => typedFor.get(callsign) ?? (chaseMessage.trim() || USUAL_WORDS));
  const [isCallingAgain, setCallingAgain] = useState(false);
  const values = useOtaFillValues({ callsign, station, grid: facts.grid, country: facts.live?.country ?? null });

  // Both writes are needed: the map outlives this component, while the state makes it render
  // again.
  function type(typed: string) {
    typedFor.set(callsign, typed);
    setText(typed);
  }

  // The preview and the sent command both go through here, so they treat blank text alike: "  "
  // becomes "73".
  const callOf = (message: string) => ({ callsign, message: message.trim() || USUAL_WORDS });
  const preview = (message: string) => commands.textOf('call', callOf(message));

  async function call(message: string): Promise<void> {
    // When the send does not succeed, the form stays open and the host is not put on watch.
    if (!(await commands.send('call', callOf(message)))) return;
    setCallingAgain(false);
    await watchStations([callsign], 'host');
  }

  const filled = fillIn(text, values);
  const { lastCall } = talk;
  // Compares the filled text, since the sent message holds values and not placeholders. If the
  // last call said "73" and the box gives "73", this is false; "Hello" makes it true. An empty box
  // does not count as something else.
  const saysElse = lastCall !== null && filled !== '' && filled !== callWords(lastCall);
  const isHeard = lastCall?.state === 'acked' && chase.status !== 'idle' && !hasEnded(chase);
  // All hooks have run by this point; React needs the same hooks on each render, so none may be
  // added below this return.
  if (isHeard && !saysElse && !isCallingAgain) {
    return <OtaOutlineButton label={t('otaHost.sendAnother')} onPress={() => setCallingAgain(true)} />;
  }
  const help = (
    <InfoTip label={t('otaHost.callHelp.label')} placement="ota-host-call">
      {t('otaHost.callHelp', { callsign })}
    </InfoTip>
  );
  return (
    <>
      <OtaSectionLabel text={t('otaHost.callTitle', { callsign })} right={help} />
      <OtaCompose
        kind="chase"
        value={text}
        onChange={type}
        values={values}
        limit={OTA_MESSAGE_LIMIT.chase}
        saved={otaSavedFor(saved, 'chase')}
        onSaveCurrent={() => {
          // The change is computed from the newest config, so that a list saved in the meantime is
          // not overwritten. The raw text is stored, with its placeholders still open for the next
          // host.
          const save = updateConfig((newest) => ({
            otaSavedMessages: addOtaSaved(newest.otaSavedMessages, 'chase', text),
          }));
          detached('otaHost.saveMessage', save);
        }}
        commandPreview={preview}
        sendLabel={t('otaHost.call')}
        placeholder={USUAL_WORDS}
        onSend={(message) => detached('otaHost.call', call(message))}
      />
      <CommandPreview addressee={manifest.callsign} text={preview(filled)} />
      {chase.status === 'idle' && <CallTracker call={lastCall} now={now} />}
    </>
  );
}

const SHORT_TEXT = 28;

/** How far the call itself has come. */
export function CallTracker({ call, now }: { readonly call: Message | null; readonly now: number }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  // Without a delivery state there is nothing to track, as with no call at all.
  if (!call?.state) return null;
  const { state, createdAt } = call;
  // A text of 28 characters is shown whole; one of 40 is cut to its first 28 and an ellipsis.
  const text = call.text.length > SHORT_TEXT ? `${call.text.slice(0, SHORT_TEXT)}…` : call.text;
  return (
    <Touchable role="link" wash style={styles.tracker} onPress={() => router.push(messageInThreadHref(call))}>
      <DeliveryPips state={state} via={deliverySentVia(call)} message={call} />
      <Text numberOfLines={2} style={[ota.meta, styles.trackerText]}>
        {t('otaHost.callLine', {
          text,
          state: deliveryStateLabel(state, t) ?? '',
          age: relativeAgePhrase(createdAt, now),
        })}
      </Text>
    </Touchable>
  );
}

const useStyles = makeStyles(() => ({
  tracker: { flexDirection: 'row', alignItems: 'center', gap: 8, paddingVertical: 5 },
  trackerText: { flex: 1 },
}));
