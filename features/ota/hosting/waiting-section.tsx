/*
 * Lists the waiting chasers it is given, one card each, and ties every card to the op's desk and
 * the bot's commands. What the cards share, such as the QSL choices, the sending device and the
 * counts of earlier ops, is worked out once in the section; each row then adds its own notes,
 * problems and send state. Drafts and the open writing field live in the desk, not in the rows,
 * and edits return through `change`. Confirming runs the command first and watches the station
 * only once that was taken.
 */
import { useMemo } from 'react';
import { Text, type TextInput, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { Station } from '../../../storage';
import { InfoTip, useClock } from '../../../ui';
import { useRelayHolder } from '../../cloud/remote-station/use-relay-holder';
import { CommandPreview } from '../../delivery/command-preview';
import { SendStatus } from '../../delivery/send-status';
import { baseOf } from '../bot/calls';
import { deriveOtaHistory } from '../bot/history';
import { type OtaContact, qslGaveUp } from '../bot/session';
import { OtaCard, OtaSectionLabel } from '../kit';
import { logbookEntryFor } from '../site/site-now';
import { useSiteWordText } from '../site/site-word-text';
import { otaSavedFor } from '../texts/saved-messages';
import { useOtaStyles } from '../use-ota-styles';
import type { OtaTab } from '../use-ota-tab';
import type { ChangeDesk, OpDesk } from './op-desk';
import { earlierOps, firstCallOf, repeatOf, siteWord } from './own-op';
import type { OwnOp } from './use-own-op';
import { OtaWaitingCard, type QslChoice } from './waiting-card';

interface WaitingSectionProps {
  readonly tab: OtaTab;
  readonly op: OwnOp;
  /**
   * Order matters: the first contact gets the attention tone.
   */
  readonly waiting: readonly OtaContact[];
  readonly desk: OpDesk;
  readonly change: ChangeDesk;
  readonly onInputFocus: (field: TextInput) => void;
}

/** The chasers who wait for a QSL, with what it takes to send one. */
export function WaitingSection({ tab, op, waiting, desk, change, onInputFocus }: WaitingSectionProps) {
  const ota = useOtaStyles();
  const t = useT();
  const { bot } = tab;
  const { session } = op;
  const ownCall = useEngineValue(({ identity }) => identity.call);
  const choices = useQslChoices();
  const holder = useQslHolder(tab);
  // Goes through the bot's whole message list, hence the memo. The result is looked up by base
  // call, and a chaser without an entry counts as 0 earlier ops.
  const earlier = useMemo(
    () => earlierOps(deriveOtaHistory(bot.messages, { ownCall }), session),
    [bot.messages, ownCall, session],
  );
  // Keyed by the callsign exactly as heard, and looked up with the contact's callsign unchanged. A
  // chaser who isn't in the list gets null for a station.
  const heard = useMemo(() => new Map(tab.stations.map((station) => [station.callsign, station])), [tab.stations]);
  // Both lists must be empty. With a single contact already answered, the empty section says that
  // nobody is waiting rather than that nobody was heard.
  const hasHeardNobody = session.contacts.length === 0 && session.blasts.length === 0;
  return (
    <>
      <OtaSectionLabel text={t('ota.op.waiting')} count={waiting.length} />
      {waiting.length === 0 && (
        <OtaCard tone="quiet">
          <Text style={ota.meta}>{t(hasHeardNobody ? 'ota.contacts.none' : 'ota.op.noneWaiting')}</Text>
        </OtaCard>
      )}
      {waiting.map((contact, index) => (
        <WaitingChaser
          key={firstCallOf(contact, session.contacts)}
          tab={tab}
          op={op}
          contact={contact}
          station={heard.get(contact.callsign) ?? null}
          attention={index === 0}
          earlierOps={earlier.get(baseOf(contact.callsign)) ?? 0}
          choices={choices}
          holder={holder}
          desk={desk}
          change={change}
          onInputFocus={onInputFocus}
        />
      ))}
    </>
  );
}

interface WaitingChaserProps extends Omit<WaitingSectionProps, 'waiting'> {
  readonly contact: OtaContact;
  readonly station: Station | null;
  readonly attention: boolean;
  readonly earlierOps: number;
  readonly choices: readonly QslChoice[];
  readonly holder: string | null;
}

function WaitingChaser({ contact, station, attention, choices, holder, ...props }: WaitingChaserProps) {
  const { tab, op, desk, change, onInputFocus } = props;
  const t = useT();
  const { clock } = useClock();
  const watchStations = useEngineValue((engine) => engine.watchStations);
  const siteText = useSiteWordText()(siteWord(contact, op.fresh));
  const { bot } = tab;
  const { manifest, messages, commands } = bot;
  const { callsign, qsl, qslRefusal } = contact;
  // This value identifies the row throughout: as its React key, in the command key, for its draft
  // and for the writing flag. They must all use the same one, or a draft would lose its card.
  const call = firstCallOf(contact, op.session.contacts);
  // Compared with `commands.busy`: the row whose key matches shows that it is sending, while any
  // busy command disables the button in every row.
  const key = `qsl:${call}`;
  const workedAt = repeatOf(contact, op.session.contacts);
  // Conditions that don't hold leave `false` in the list, which is filtered out before the card
  // gets it.
  const notes = [
    workedAt !== null && t('ota.contacts.again', { time: clock(workedAt) }),
    props.earlierOps > 0 && t('ota.contacts.before', { count: props.earlierOps }),
  ];
  // The first entry can be undefined as well as `false`, when there is no site text, so the filter
  // below keeps strings only instead of just dropping `false`.
  const problems = [
    siteText?.isProblem && siteText.text,
    qslRefusal !== null && t('ota.contacts.refused', { reason: qslRefusal }),
  ];

  // The message arrives with its fill-ins already replaced. The watch waits for the command's
  // result, so a QSL that wasn't taken starts none.
  async function confirm(message: string) {
    const taken = await commands.runCommand(key, 'qsl', { callsign, message });
    if (taken) await watchStations([callsign], 'chaser');
  }

  // A draft that was cleared to an empty string stays empty, because `??` falls back to the first
  // choice only where no draft exists. Each edit copies the map, which keeps the other rows'
  // drafts and gives the desk a new reference. As `writing` holds one call, opening the field in
  // one row closes it in another.
  return (
    <OtaWaitingCard
      contact={contact}
      station={station}
      country={logbookEntryFor(op.fresh?.page ?? null, callsign)?.country ?? null}
      time={clock(contact.at)}
      attention={attention}
      notes={notes.filter((note) => note !== false)}
      problems={problems.filter((problem) => typeof problem === 'string')}
      gaveUp={
        qslGaveUp(contact) ? (
          <SendStatus
            message={qsl}
            label={`QSL ${callsign}`}
            keepMs={Number.POSITIVE_INFINITY}
            thread={messages}
            silenceHint={manifest.silenceHint}
          />
        ) : null
      }
      raw={desk.qslTexts.get(call) ?? choices[0]?.text ?? ''}
      onRaw={(text) => change({ qslTexts: new Map(desk.qslTexts).set(call, text) })}
      options={choices}
      writing={desk.writing === call}
      onWriting={(writing) => change({ writing: writing ? call : null })}
      sending={commands.busy === key}
      disabled={commands.busy !== null}
      onConfirm={(text) => detached('ota.qsl', confirm(text))}
      via={holder === null ? null : <ViaDevice holder={holder} />}
      preview={(message) => (
        <CommandPreview addressee={manifest.callsign} text={commands.textOf('qsl', { callsign, message })} />
      )}
      onInputFocus={onInputFocus}
    />
  );
}

function ViaDevice({ holder }: { readonly holder: string }) {
  const ota = useOtaStyles();
  const t = useT();
  return (
    <View style={{ flexDirection: 'row', alignItems: 'center', gap: 6 }}>
      <Text style={ota.meta}>{t('ota.contacts.viaDevice', { holder })}</Text>
      <InfoTip label={t('ota.contacts.viaDevice.how')} placement="ota.contacts.viaDevice">
        {t('ota.contacts.viaDevice.explain', { holder })}
      </InfoTip>
    </View>
  );
}

/** The first is what goes back when nothing else is chosen. */
function useQslChoices(): readonly QslChoice[] {
  const usual = useEngineValue(({ config }) => config.otaQslMessage);
  const saved = useEngineValue(({ config }) => config.otaSavedMessages);
  return useMemo(() => {
    const choices: QslChoice[] = [{ id: 'default', text: usual }];
    // Saved texts that repeat an earlier choice are skipped, since the card tells choices apart by
    // text. With "73" as the usual text and "73" and "TU" saved, the list is "73", "TU".
    for (const { id, text } of otaSavedFor(saved, 'qsl')) {
      if (!choices.some((choice) => choice.text === text)) choices.push({ id, text });
    }
    return choices;
  }, [usual, saved]);
}

/** The device that sends the QSLs, where this one can't reach the bot. */
function useQslHolder({ bot: { manifest, commands } }: OtaTab): string | null {
  // The route is looked up with a sample QSL rather than a chaser's own, so one answer serves all
  // rows. `||` also covers an empty rendered text, so the lookup gets a non-empty command either
  // way.
  const sample = commands.textOf('qsl', { callsign: 'N0CALL' }) || 'QSL N0CALL';
  return useRelayHolder({ to: manifest.callsign, text: sample });
}
