/*
 * Shows the holder of a callsign from an earlier WHO-IS answer, or a button that asks for one. The
 * lookups aren't stored apart: they are derived from the messages of the WHO-IS thread on each
 * render, so a sent question and its answer change this section as soon as the thread has them. An
 * answer that found someone leads to the facts of the holder; no lookup, one still waiting and one
 * that found nobody all lead to the button, provided that the service offers the command.
 */
import { useRouter } from 'expo-router';
import { Text, View } from 'react-native';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { Message } from '../../../storage';
import { IconChevron, makeStyles, ProblemText, SectionHeading, Touchable, useNow } from '../../../ui';
import { CommandPreview } from '../../delivery/command-preview';
import { SendStatus } from '../../delivery/send-status';
import {
  deriveWhoisLookups,
  lastLookupFor,
  parseWhoisAnswer,
  WHOIS_THREAD,
  type WhoisLookupEntry,
} from '../../services/bots/whois-lookups';
import { findCommand } from '../../services/command-text';
import type { ServiceManifest } from '../../services/manifest';
import { useServiceCommands } from '../../services/use-service-commands';
import { useService } from '../../services/use-services';
import { useActiveThread } from '../../threads/active-thread';
import { useThreadMessages } from '../../threads/thread-messages';
import { Fact, Facts } from '../facts';
import { WideAction } from '../wide-action';

/** On the page of a station: who holds its callsign, or a way to ask. */
export function WhoisLookup({ target }: { readonly target: string }) {
  const messages = useThreadMessages(WHOIS_THREAD);
  const manifest = useService('whois');
  // The lookup is for the call without its suffix: 'N2CALL-9' asks for 'N2CALL', and a target
  // without a dash stays whole. Both the search in the thread and the question sent use this form,
  // so they have to agree.
  const [callsign = ''] = target.split('-');
  const lookup = lastLookupFor(deriveWhoisLookups(messages), callsign);
  // Called before the early returns, since hooks must run in the same order on each render.
  // Without a lookup for this callsign it gets null instead of the thread.
  useActiveThread(lookup && WHOIS_THREAD);
  if (lookup && lookup.answer !== null && !lookup.notFound) {
    return <Holder target={target} answer={lookup.answer} askedAt={lookup.askedAt} />;
  }
  // Checked after the answer, so that a holder already found is still shown when the service or
  // its 'full' command isn't there.
  if (!manifest || !findCommand(manifest, 'full')) return null;
  return <AskWhois manifest={manifest} callsign={callsign} lookup={lookup} messages={messages} />;
}

interface HolderProps {
  readonly target: string;
  readonly answer: string;
  readonly askedAt: number;
}

function Holder({ target, answer, askedAt }: HolderProps) {
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  const now = useNow(true);
  return (
    <>
      <SectionHeading label={t('station.whoHolds')} />
      <Facts>
        {parseWhoisAnswer(answer).map(({ label, value }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: an answer is read anew as a whole
          <Fact key={index} label={label ?? ''} value={value} />
        ))}
        <Touchable
          role="link"
          scaleTo={1}
          style={styles.again}
          onPress={() => router.push({ pathname: '/whois', params: { callsign: target } })}
        >
          <Text style={styles.note}>{t('station.fromLookup.tap', { age: relativeAgePhrase(askedAt, now) })}</Text>
          <IconChevron />
        </Touchable>
      </Facts>
    </>
  );
}

interface AskWhoisProps {
  readonly manifest: ServiceManifest;
  readonly callsign: string;
  /** One that has brought nothing to show. */
  readonly lookup: WhoisLookupEntry | null;
  readonly messages: readonly Message[];
}

function AskWhois({ manifest, callsign, lookup, messages }: AskWhoisProps) {
  const styles = useStyles();
  const t = useT();
  const now = useNow(true);
  const { sending, problem, textOf, send } = useServiceCommands(manifest, {
    refused: t('station.whois.notSent'),
    notSent: t('station.whois.lookupFailed'),
  });
  // A lookup that was answered with "not found" isn't waiting, so the label goes back to the plain
  // question. Waiting doesn't disable the button either: one can ask again, and only a send in
  // progress blocks it.
  const isWaiting = lookup !== null && lookup.answer === null;
  const label = isWaiting
    ? t('station.whois.asked', { age: relativeAgePhrase(lookup.askedAt, now) })
    : t('station.whois');
  return (
    <View>
      <WideAction
        role="button"
        chevron
        label={sending === null ? label : t('station.sending')}
        disabled={sending !== null}
        onPress={() => send('full', { callsign })}
      />
      <View style={styles.texts}>
        <CommandPreview addressee={manifest.callsign} text={textOf('full', { callsign })} />
        <SendStatus message={lookup?.query ?? null} label="WHO-IS" thread={messages} />
        <ProblemText text={problem} />
      </View>
    </View>
  );
}

const useStyles = makeStyles(({ type }) => ({
  again: { flexDirection: 'row', alignItems: 'center', gap: 10, paddingVertical: 11 },
  note: { ...type.caption, flex: 1 },
  texts: { gap: 6, marginHorizontal: 20, marginBottom: 14 },
}));
