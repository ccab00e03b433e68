/*
 * Draws a bot's requests in three shapes: a card for one request, a list of earlier ones, and a
 * sheet for one picked from that list. The list reports the id of the pressed row, and the caller
 * answers by handing a request to the sheet. What differs between bots comes in as nodes or as
 * functions of the request, while times and delivery are read from the request here. Which request
 * is open is the caller's state; the sheet keeps only a copy of the last one.
 */
import { useRouter } from 'expo-router';
import { type ReactNode, useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { messageInThreadHref } from '../../../messaging/thread-routes';
import { look } from '../../../native/look';
import { deliverySentVia, type Message } from '../../../storage';
import {
  CopyButton,
  Group,
  makeStyles,
  SectionHeading,
  Sheet,
  Touchable,
  useClock,
  useNow,
  useShared,
  useTheme,
} from '../../../ui';
import { DeliveryPips } from '../../delivery/delivery-pips';
import { deliveryStateLabel } from '../../delivery/delivery-texts';
import type { BotRequest } from './bot-requests';

// What the screens of the bots have in common: the last request with its answer, and the earlier ones, of which each
// opens in a sheet.

interface RequestCardProps {
  /**
   * Its askedAt stands at the head of the card, and its query tells the delivery at the foot.
   */
  readonly request: BotRequest;
  /** What was asked for. */
  readonly title: ReactNode;
  /** Stands in for the answer while nothing has come back. */
  readonly waiting: string | null;
  /**
   * Null leaves out the button with its caption. Only the text goes to the clipboard button.
   */
  readonly copy: { readonly text: string; readonly caption: string } | null;
  /** The colour of the card's edge. */
  readonly stripe?: string;
  /**
   * Stands between the head and the waiting text. Neither hides the other, so the caller passes
   * null for waiting once there is an answer to show.
   */
  readonly children?: ReactNode;
}

export function RequestCard({ request, title, waiting, copy, stripe, children }: RequestCardProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const { dayClock } = useClock();
  // Without a stripe the second style is false, which React Native skips.
  return (
    <View style={[shared.block, stripe !== undefined && look.bar(stripe, 4)]}>
      <View style={styles.head}>
        <View style={styles.title}>{title}</View>
        <Text style={type.caption}>{dayClock(request.askedAt)}</Text>
      </View>
      {children}
      {waiting !== null && <Text style={type.secondary}>{waiting}</Text>}
      {copy && (
        <View style={styles.copy}>
          <CopyButton text={copy.text} />
          <Text style={[type.caption, styles.shrinks]}>{copy.caption}</Text>
        </View>
      )}
      <Delivery message={request.query} />
    </View>
  );
}

/** How far the request itself has come. */
function Delivery({ message }: { readonly message: Message }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const router = useRouter();
  // A message without a state has no progress to show. The return stands after the hooks, as React
  // needs the same hooks in each render.
  if (message.state === null) return null;
  return (
    <Touchable role="link" wash style={styles.delivery} onPress={() => router.push(messageInThreadHref(message))}>
      <DeliveryPips state={message.state} via={deliverySentVia(message)} message={message} />
      <Text style={type.caption}>{deliveryStateLabel(message.state, t)}</Text>
    </Touchable>
  );
}

/** Lines as the bot has sent them. */
export function BotLines({ label, lines }: { readonly label?: string; readonly lines: readonly string[] }) {
  const styles = useStyles();
  const { type } = useTheme();
  // Without lines the label goes too, so no heading is left over nothing.
  if (lines.length === 0) return null;
  return (
    <View>
      {label !== undefined && <Text style={styles.label}>{label}</Text>}
      <Text selectable style={type.packet}>
        {lines.join('\n')}
      </Text>
    </View>
  );
}

/**
 * Generic, so that row gets the bot's own kind of request with its extra fields.
 */
interface EarlierRequestsProps<Request> {
  readonly heading: string;
  /** Newest first. */
  readonly requests: readonly Request[];
  /**
   * An empty detail leaves its line out. The number of lines caps the detail, and is 1 if not
   * given.
   */
  readonly row: (request: Request) => { readonly title: ReactNode; readonly detail: string; readonly lines?: number };
  /**
   * Gets the id alone, so the caller has to find the request in its own list.
   */
  readonly onOpen: (id: string) => void;
}

export function EarlierRequests<Request extends BotRequest>(props: EarlierRequestsProps<Request>) {
  const { heading, requests, row, onOpen } = props;
  const styles = useStyles();
  const { type } = useTheme();
  // Read once for the whole list, so all ages are measured against the same moment.
  const now = useNow(true);
  // Takes the heading away together with the empty list.
  if (requests.length === 0) return null;
  return (
    <>
      <SectionHeading label={heading} />
      <Group style={styles.earlier} inset={16}>
        {requests.map((request) => {
          // Called for every request in each render, so it should stay cheap and change nothing.
          const { title, detail, lines = 1 } = row(request);
          return (
            <Touchable
              key={request.id}
              role="button"
              wash
              scaleTo={1}
              style={styles.row}
              onPress={() => onOpen(request.id)}
            >
              <View style={styles.title}>
                {title}
                {detail !== '' && (
                  <Text numberOfLines={lines} style={type.secondary}>
                    {detail}
                  </Text>
                )}
              </View>
              <Text style={type.caption}>{relativeAgePhrase(request.askedAt, now)}</Text>
            </Touchable>
          );
        })}
      </Group>
    </>
  );
}

interface RequestSheetProps<Request> {
  /** Null while the sheet is closed. */
  readonly request: Request | null;
  /**
   * Has to make the caller's request null: the sheet's visibility depends on that alone.
   */
  readonly onClose: () => void;
  /**
   * Like the three below, this is called with the request being shown, which may be one that the
   * caller has already let go of.
   */
  readonly label: (request: Request) => string;
  readonly title: (request: Request) => ReactNode;
  readonly body: (request: Request) => ReactNode;
  readonly actions: (request: Request) => ReactNode;
}

/** An earlier request with all that came back. */
export function RequestSheet<Request extends BotRequest>({ request, onClose, ...parts }: RequestSheetProps<Request>) {
  const styles = useStyles();
  const { type } = useTheme();
  const { clock } = useClock();
  // The flag is false while the sheet is closed, as no age needs to follow the time then.
  const now = useNow(request !== null);
  // The sheet keeps what it shows until it has gone.
  const [shown, setShown] = useState(request);
  // Setting state while rendering makes React render again at once, before the children. It
  // settles after one pass, since shown then equals request. From A to null, shown stays A; from
  // null to B, it becomes B. A new object for the same request replaces the old one too, so
  // replies that arrive late reach an open sheet.
  if (request && request !== shown) setShown(request);
  // Until the first request there is nothing to show, so the sheet has neither label nor content.
  return (
    <Sheet visible={request !== null} onClose={onClose} label={shown ? parts.label(shown) : undefined}>
      {shown && (
        <>
          <View style={styles.sheetHead}>
            <View style={styles.title}>{parts.title(shown)}</View>
            <Text style={type.caption}>{`${clock(shown.askedAt)} · ${relativeAgePhrase(shown.askedAt, now)}`}</Text>
          </View>
          <ScrollView style={styles.sheetBody} contentContainerStyle={styles.sheetContent}>
            {parts.body(shown)}
          </ScrollView>
          <View style={styles.actions}>{parts.actions(shown)}</View>
        </>
      )}
    </Sheet>
  );
}

/**
 * The body stops growing at 420 and scrolls from there, while head and actions stay in view; a
 * short body is not stretched. The title's minWidth of 0 lets long text give way, so that the time
 * beside it keeps its room.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  head: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  title: { flex: 1, minWidth: 0, gap: 2 },
  shrinks: { flexShrink: 1 },
  label: { ...type.dataStrong, marginBottom: 2 },
  copy: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  delivery: { flexDirection: 'row', alignItems: 'center', alignSelf: 'flex-start', gap: 8, paddingVertical: 4 },
  earlier: { marginHorizontal: 14, marginBottom: 6, paddingHorizontal: 0 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16, paddingVertical: 11 },
  sheetHead: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16, paddingVertical: 12 },
  sheetBody: {
    maxHeight: 420,
    flexGrow: 0,
    flexShrink: 1,
    borderTopWidth: 1,
    borderBottomWidth: 1,
    borderColor: colors.dividerSoft,
  },
  sheetContent: { gap: 12, padding: 16 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, paddingHorizontal: 16, paddingTop: 12 },
}));
