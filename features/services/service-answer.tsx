/*
 * Shows a service's conversation as exchanges: the latest one in full, the earlier ones behind a
 * toggle, and above them buttons to the whole thread and to the packet log. The exchanges are
 * derived from the messages and not stored, so a new message list is all it takes to bring the
 * display up to date. Each exchange is drawn by the same component, which chooses between the
 * answer, a note that the command is still waiting and, after a while, the service's hint about
 * its silence.
 */
import { useRouter } from 'expo-router';
import { useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { relativeAgePhrase } from '../../foundation/locale/format-time';
import { useT } from '../../foundation/locale/i18n-provider';
import type { Message } from '../../storage';
import { CopyButton, fonts, makeStyles, radius, SmallButton, Touchable, useNow, useShared, useTheme } from '../../ui';
import { REPLY_GRACE_MS } from '../delivery/reply-watch';
import { SendStatus } from '../delivery/send-status';
import { LinkedText } from '../threads/linked-text';
import type { ServiceManifest } from './manifest';
import { deriveServiceExchanges, exchangeAsText, latestExchange, type ServiceExchange } from './service-exchanges';

interface ServiceAnswerProps {
  readonly manifest: ServiceManifest;
  /** Of the service's conversation. */
  readonly messages: readonly Message[];
}

/** What was asked last, and what came back. */
export function ServiceAnswer({ manifest, messages }: ServiceAnswerProps) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const router = useRouter();
  const [showsEarlier, setShowsEarlier] = useState(false);
  // Sorting and grouping run again only for another messages array, not when the toggle changes;
  // an array altered in place would go unnoticed.
  const exchanges = useMemo(() => deriveServiceExchanges(messages), [messages]);
  // The latest is the exchange that was opened last, not the one with the newest reply. With a
  // command at 10, a broadcast at 20 and a reply at 30, the reply joins the command, but the
  // broadcast stands here.
  const latest = latestExchange(exchanges);
  // Newest first: from A, B, C this gives B, A. slice makes a copy, so reverse doesn't turn round
  // the memoised list, whose last entry has to stay the latest.
  const earlier = exchanges.slice(0, -1).reverse();
  const { callsign } = manifest;
  // Counts every incoming message, also broadcasts and repeated replies, so it can exceed the
  // replies shown below.
  const received = messages.filter(({ direction }) => direction === 'in').length;
  return (
    <View style={shared.block}>
      <View style={styles.buttons}>
        <SmallButton
          label={received > 0 ? t('service.messagesButtonCount', { count: received }) : t('service.messagesButton')}
          onPress={() => router.push({ pathname: '/thread/[id]', params: { id: `service:${callsign}` } })}
        />
        <SmallButton
          label={t('service.packetsButton')}
          onPress={() => router.push({ pathname: '/packet-log', params: { q: callsign } })}
        />
      </View>
      {latest ? (
        <Exchange exchange={latest} manifest={manifest} messages={messages} />
      ) : (
        <Text style={type.secondary}>{t('service.nothingExchanged', { callsign })}</Text>
      )}
      {earlier.length > 0 && (
        <Touchable
          role="button"
          aria-expanded={showsEarlier}
          hitSlop={8}
          style={styles.earlier}
          onPress={() => setShowsEarlier(!showsEarlier)}
        >
          <Text style={styles.earlierText}>
            {showsEarlier ? t('service.hideEarlier') : t('service.earlierCount', { count: earlier.length })}
          </Text>
        </Touchable>
      )}
      {showsEarlier &&
        earlier.map((exchange) => (
          <Exchange key={exchange.id} exchange={exchange} manifest={manifest} messages={messages} />
        ))}
    </View>
  );
}

/**
 * The messages are the whole conversation and not just this exchange's, because SendStatus takes
 * them as the thread around the request.
 */
interface ExchangeProps extends Pick<ServiceAnswerProps, 'messages'> {
  readonly exchange: ServiceExchange;
  readonly manifest: ServiceManifest;
}

function Exchange({ exchange, manifest: { callsign, silenceHint }, messages }: ExchangeProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // One reading of the time serves both the age and the wait for the silence hint, so the two
  // agree.
  const now = useNow(true);
  // For an unprompted exchange request is null, which leaves out the sent text, the waiting note,
  // the hint and the send status. answer is also null when the replies hold nothing but white
  // space.
  const { request, at, replies, unprompted, answer } = exchange;
  // Counted from the message that opened the exchange, so with an answer it is still the age of
  // the command, not of the reply.
  const age = relativeAgePhrase(at, now);
  return (
    <View style={styles.exchange}>
      {request && (
        <View>
          <Text style={styles.label}>{t('service.youSent')}</Text>
          <Text selectable style={type.packet}>
            {request.text}
          </Text>
        </View>
      )}
      <View style={styles.top}>
        <Text style={type.callsign}>{unprompted ? t('service.unpromptedLabel', { callsign }) : callsign}</Text>
        <Text style={type.caption}>
          {age + (replies.length > 1 ? ` · ${t('service.repliesCount', { count: replies.length })}` : '')}
        </Text>
      </View>
      {answer !== null && <LinkedText selectable source="service" text={answer} style={type.body} />}
      {answer === null && request && <Text style={type.secondary}>{t('service.sentWaiting', { age })}</Text>}
      {answer === null && request && silenceHint && now - at >= REPLY_GRACE_MS ? (
        <Text style={type.caption}>{silenceHint}</Text>
      ) : null}
      {answer !== null && <CopyButton style={styles.copy} text={exchangeAsText(exchange)} />}
      {request && <SendStatus message={request} label={t('service.sentLabel')} thread={messages} />}
    </View>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  exchange: { gap: 6, padding: 12, borderRadius: radius.control, backgroundColor: colors.surface },
  label: type.dataStrong,
  top: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline', columnGap: 8 },
  copy: { alignSelf: 'flex-start' },
  earlier: { alignSelf: 'flex-start' },
  earlierText: { fontFamily: fonts.monoSemi, fontSize: 11, color: colors.brand700 },
}));
