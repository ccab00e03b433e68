/*
 * Shows two lists of messages for one station: the latest of our own conversation with it, and
 * those it was heard exchanging with others. Both use the same row, but a row of ours opens the
 * conversation while a heard one opens its packet. The button between them is there even when both
 * lists are empty, so a conversation can be begun from here.
 */
import { useRouter } from 'expo-router';
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { ThreadRoute } from '../../../messaging/thread-routes';
import type { Message } from '../../../storage';
import { Group, makeStyles, onComputer, SectionHeading, Touchable, useClock } from '../../../ui';
import { WideAction } from '../wide-action';
import type { HeardMessage } from './heard-messages';

/**
 * Taken from the end of the list, which is where the newest are: of eight messages the fourth to
 * the eighth are shown, and of three all three.
 */
const OWN_SHOWN = 5;

interface MessagesTabProps {
  readonly callsign: string;
  readonly route: ThreadRoute;
  /** Those of our conversation, the oldest first. */
  readonly messages: readonly Message[];
  /**
   * Drawn in the order given. What heardMessages returns has the newest first, the opposite of our
   * own messages above.
   */
  readonly heard: readonly HeardMessage[];
}

/** What a station and we have written to each other, and what it wrote to others. */
export function MessagesTab({ callsign, route, messages, heard }: MessagesTabProps) {
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  // Shared by the rows and the button: a row leads to the conversation as a whole, not to its own
  // message.
  const openConversation = () => router.push(route);
  // Each section is left out together with its heading when it has no messages. The packet id is
  // the key of a heard row, so a packet may appear only once in that list.
  return (
    <View>
      {messages.length > 0 && (
        <>
          <SectionHeading label={t('station.messages.yours')} />
          <Group style={styles.card}>
            {messages.slice(-OWN_SHOWN).map(({ id, direction, createdAt, text }) => (
              <MessageRow
                key={id}
                from={direction === 'out' ? t('station.messages.you') : callsign}
                at={createdAt}
                text={text}
                onPress={openConversation}
              />
            ))}
          </Group>
        </>
      )}
      <WideAction label={t('station.messages.open', { callsign })} onPress={openConversation} />
      {heard.length > 0 && (
        <>
          <SectionHeading label={t('station.messages.heard')} />
          <Text style={styles.note}>
            {t(onComputer() ? 'station.messages.heard.note.computer' : 'station.messages.heard.note')}
          </Text>
          <Group style={styles.card}>
            {heard.map(({ packetId, from, to, at, text }) => (
              <MessageRow
                key={packetId}
                from={`${from} → ${to}`}
                at={at}
                text={text}
                onPress={() => router.push(`/packet/${packetId}`)}
              />
            ))}
          </Group>
        </>
      )}
    </View>
  );
}

interface MessageRowProps {
  readonly from: string;
  readonly at: number;
  readonly text: string;
  readonly onPress: () => void;
}

/**
 * Knows nothing of who is who: the caller puts the sender, or sender and addressee, into from.
 * Long text is cut after three lines, and the page behind onPress is the way to more.
 */
function MessageRow({ from, at, text, onPress }: MessageRowProps) {
  const styles = useStyles();
  const { dayClock } = useClock();
  return (
    <Touchable
      role="link"
      scaleTo={1}
      onPress={onPress}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <View style={styles.head}>
        <Text style={styles.from}>{from}</Text>
        <Text style={styles.time}>{dayClock(at)}</Text>
      </View>
      <Text numberOfLines={3} style={styles.text}>
        {text}
      </Text>
    </Touchable>
  );
}

/**
 * The sender takes all the width that is left, which pushes the time to the right edge.
 */
const useStyles = makeStyles(({ type }) => ({
  note: { ...type.caption, marginHorizontal: 20, marginBottom: 8 },
  card: { marginHorizontal: 14, marginBottom: 12 },
  row: { gap: 3, paddingVertical: 10 },
  pressed: { opacity: 0.6 },
  head: { flexDirection: 'row', alignItems: 'baseline', gap: 10 },
  from: { ...type.callsign, flex: 1, fontSize: 12.5 },
  time: type.data,
  text: type.body,
}));
