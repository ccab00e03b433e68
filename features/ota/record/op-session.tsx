/*
 * Supplies three separate sections about an op: the facts of its session, further messages from
 * the bot, and the commands behind the controls. OpSession joins values of the session with the
 * configured callsign and, if there is a host message with a delivery state, adds a row that leads
 * to it in its thread. AlsoFromBot and OpControls render nothing, heading included, when they have
 * nothing to show, so a parent can place them without a test of its own.
 */
import { useRouter } from 'expo-router';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import { messageInThreadHref } from '../../../messaging/thread-routes';
import { deliverySentVia, type Message } from '../../../storage';
import { IconChevron, InfoTip, makeStyles, Touchable, useClock } from '../../../ui';
import { CommandPreview } from '../../delivery/command-preview';
import { DeliveryPips } from '../../delivery/delivery-pips';
import { deliveryStateLabel } from '../../delivery/delivery-texts';
import type { OtaSession } from '../bot/session';
import type { OtaBot } from '../bot/use-ota-bot';
import { OtaOutlineButton, OtaSectionLabel } from '../kit';
import { OtaShareButton } from '../share/share-button';
import { onAirCard } from '../share/share-cards';
import { useShareLabels } from '../share/share-labels';
import { useOtaStyles } from '../use-ota-styles';

/** What the op is called and how it began. */
export function OpSession({ session }: { readonly session: OtaSession }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const { clock } = useClock();
  // Comes from the config, not from the session, and goes into both the share card and the row
  // below. A change of the setting therefore shows in both at once.
  const callsign = useEngineValue(({ config }) => config.callsign);
  const labels = useShareLabels();
  // An adopted session gets an explanation, and the same startedAt is labelled as picked up
  // instead of started. An empty comment shows as a dash, so the row isn't left blank.
  const { adopted, comment, startedAt, host } = session;
  return (
    <>
      <OtaSectionLabel text={t('ota.session')} />
      <OtaShareButton card={onAirCard(session, callsign, labels)} note={t('ota.share.inviteNote')} />
      {adopted && (
        <View style={styles.note}>
          <Text style={ota.body}>{t('ota.adopted')}</Text>
          <InfoTip label={t('ota.adopted')} placement="ota.adopted">
            {t('ota.adopted.detail')}
          </InfoTip>
        </View>
      )}
      <View style={ota.cardFlush}>
        <Fact label={t('ota.session.hostingAs')} value={callsign} />
        <Fact label={t('ota.session.comment')} value={comment || '—'} />
        <Fact label={t(adopted ? 'ota.session.pickedUp' : 'ota.session.started')} value={clock(startedAt)} />
        {host && <HostDelivery host={host} />}
      </View>
    </>
  );
}

/**
 * The value may shrink, so a long comment wraps beside its label and doesn't push it out of the
 * row.
 */
function Fact({ label, value }: { readonly label: string; readonly value: string }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  return (
    <View style={[ota.row, styles.fact]}>
      <Text style={ota.meta}>{label}</Text>
      <Text style={[ota.body, styles.value]}>{value}</Text>
    </View>
  );
}

function HostDelivery({ host }: { readonly host: Message }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  // Without a state there is nothing for the pips or the label to show, so the whole row goes. The
  // hooks have to stay above this return.
  if (!host.state) return null;
  return (
    <Touchable
      role="link"
      scaleTo={1}
      wash
      onPress={() => router.push(messageInThreadHref(host))}
      style={[ota.row, styles.fact]}
    >
      <Text style={[ota.meta, styles.takesRoom]}>{t('ota.session.hostDelivery')}</Text>
      <DeliveryPips state={host.state} via={deliverySentVia(host)} message={host} />
      <Text style={ota.body}>{deliveryStateLabel(host.state, t)}</Text>
      <IconChevron />
    </Touchable>
  );
}

/**
 * Used both for the cut and for the choice of the button's label, so the two stay in step.
 */
const LINES_SHOWN = 2;

interface AlsoFromBotProps {
  readonly lines: readonly Message[];
  readonly threadId: string;
}

/** What the bot has said and the station can't read. */
export function AlsoFromBot({ lines, threadId }: AlsoFromBotProps) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  const { clock } = useClock();
  // An empty list leaves out the heading and the button as well. As the hooks come first, the list
  // may become empty or fill up between renders.
  if (lines.length === 0) return null;
  // The count is named only when some lines are hidden. With five lines the fourth and fifth are
  // shown, in that order, and the button offers all five; with two or fewer everything is already
  // visible and the button just opens the thread.
  const label =
    lines.length > LINES_SHOWN ? t('ota.alsoFromBot.all', { count: lines.length }) : t('ota.alsoFromBot.open');
  return (
    <>
      <OtaSectionLabel text={t('ota.alsoFromBot')} />
      <View style={ota.card}>
        {lines.slice(-LINES_SHOWN).map(({ id, createdAt, text }) => (
          <View key={id}>
            <Text style={ota.meta}>{clock(createdAt)}</Text>
            <Text style={ota.body}>{text}</Text>
          </View>
        ))}
        <OtaOutlineButton
          label={label}
          onPress={() => router.push(`/thread/${encodeURIComponent(threadId)}`)}
          style={styles.open}
        />
      </View>
    </>
  );
}

/** The commands behind the buttons, for those who want to learn them. */
export function OpControls({ bot: { manifest, commands } }: { readonly bot: OtaBot }) {
  const t = useT();
  // The section depends on a setting of the user's and is left out entirely when that is off.
  const isShown = useEngineValue(({ config }) => config.showServiceCommands);
  if (!isShown) return null;
  // The text is asked of the bot's commands by id and the addressee is taken from its manifest, so
  // neither is written out here. The ids "stay" and "time" must be ones that textOf knows.
  const preview = (id: string, note: string) => (
    <CommandPreview addressee={manifest.callsign} text={commands.textOf(id)} note={note} />
  );
  return (
    <>
      <OtaSectionLabel text={t('ota.opControls')} />
      {preview('stay', t('ota.opControls.stayNote'))}
      {preview('time', t('ota.opControls.timeNote'))}
    </>
  );
}

/**
 * In the delivery row the label takes the free room, which moves the pips, the state and the
 * chevron to the right edge. The button that opens the thread aligns to the start, as it would
 * otherwise stretch across the card.
 */
const useStyles = makeStyles(() => ({
  note: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  fact: { justifyContent: 'space-between', gap: 16 },
  value: { flexShrink: 1 },
  takesRoom: { flex: 1, minWidth: 0 },
  open: { alignSelf: 'flex-start', minHeight: 36 },
}));
