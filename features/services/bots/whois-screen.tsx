/*
 * Shows a screen that asks a bot about a callsign and presents the answers found in the messages
 * exchanged with it. The route may name a callsign, which prefills the field but sends nothing by
 * itself. Lookups holds the shared state: the typed text, which the form edits and the sheet can
 * replace, and the id of the open request. The answers aren't kept in state but derived from the
 * messages, so a reply appears once it is among them. The typed text also chooses which lookup the
 * main card shows.
 */
import { useLocalSearchParams, useRouter } from 'expo-router';
import { useMemo, useState } from 'react';
import { Text, TextInput, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { conversationRoute } from '../../../messaging/thread-routes';
import {
  Callsign,
  CopyButton,
  capitals,
  makeStyles,
  ProblemText,
  routeParam,
  SectionHeading,
  Touchable,
  useNow,
  useShared,
  useTheme,
} from '../../../ui';
import { CommandPreview } from '../../delivery/command-preview';
import { CommandButton } from '../command-button';
import { ServiceLinks } from '../service-intro';
import { ServiceMark } from '../service-mark';
import { useServiceCommands } from '../use-service-commands';
import { type BotProps, BotScreen } from './bot-screen';
import { BotLines, EarlierRequests, RequestCard, RequestSheet } from './request-result';
import { AnswerTable } from './whois-answer';
import { deriveWhoisLookups, lastLookupFor, lookupAsText, type WhoisLookupEntry } from './whois-lookups';

/** Looks up who holds a callsign, through the WHO-IS bot. */
export function WhoisScreen() {
  const t = useT();
  // The callsign serves as the key of the screen below, so another callsign in the route mounts it
  // afresh. Without the key, the typed text would keep its old value, as its initial state is read
  // only on mounting.
  const callsign = routeParam(useLocalSearchParams().callsign);
  return (
    <BotScreen
      key={callsign}
      service="whois"
      title="WHO-IS"
      subtitle={t('whois.headerSub')}
      missing={t('whois.missingManifest')}
      content={Lookups}
    />
  );
}

/** WHO-IS knows licences, and those have no SSID. */
function licenceOf(callsign: string): string {
  // Cuts at the first hyphen and capitalises: "n0call-7" gives "N0CALL", and "-7" gives an empty
  // string. Spaces stay, so callers trim before they test for empty.
  return (callsign.split('-')[0] ?? '').toUpperCase();
}

function Lookups({ manifest, messages }: BotProps) {
  const t = useT();
  const params = useLocalSearchParams();
  const [typed, setTyped] = useState(() => licenceOf(routeParam(params.callsign) ?? ''));
  // Holds the id and not the entry, so an open sheet shows the newly derived entry when a reply
  // arrives. An id that is no longer found closes down to null, the same as no selection.
  const [openId, setOpenId] = useState<string | null>(null);
  const lookups = useMemo(() => deriveWhoisLookups(messages), [messages]);
  const wanted = licenceOf(typed).trim();
  // An empty field falls back to the last lookup in the list, while a typed callsign looks for its
  // own. With "N0CALL-9" typed, "N0CALL" is searched for. The earlier list leaves this entry out
  // by identity, so it must be an element of the same array, not a copy.
  const answered = wanted === '' ? (lookups.at(-1) ?? null) : lastLookupFor(lookups, wanted);
  return (
    <>
      <SectionHeading label={t('whois.lookupHeading')} />
      <LookupForm manifest={manifest} typed={typed} onChange={setTyped} />
      {answered && (
        <>
          <SectionHeading label={t('whois.answerHeading')} />
          <Result lookup={answered} />
        </>
      )}
      <EarlierRequests
        heading={t('whois.earlierHeading')}
        requests={lookups.filter((lookup) => lookup !== answered).reverse()}
        row={(lookup) => ({
          title: <Callsign value={lookup.callsign} />,
          detail: lookup.answer ?? t('bot.noReply'),
          lines: 2,
        })}
        onOpen={setOpenId}
      />
      <LookupSheet
        lookup={lookups.find(({ id }) => id === openId) ?? null}
        onClose={() => setOpenId(null)}
        onLookAgain={setTyped}
      />
      <ServiceLinks manifest={manifest} />
    </>
  );
}

/**
 * The text belongs to the parent, because it also picks the card shown there and "look again" in
 * the sheet writes to it.
 */
interface LookupFormProps extends Pick<BotProps, 'manifest'> {
  readonly typed: string;
  readonly onChange: (text: string) => void;
}

function LookupForm({ manifest, typed, onChange }: LookupFormProps) {
  const shared = useShared();
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  // The sending value is the id of the command under way, or null. Each button compares it with
  // its own id, so only the pressed one shows as sending.
  const { sending, problem, textOf, send } = useServiceCommands(manifest, {
    refused: t('whois.errorCouldNotSend'),
    notSent: t('whois.lookupFailed'),
  });
  // Previews and sends share this object, so the preview shows the callsign that goes out. The
  // field itself keeps the SSID that was typed.
  const values = { callsign: licenceOf(typed) };
  // One command under way disables both buttons. Text such as "-7" counts as empty too, since
  // nothing is left of it without the SSID.
  const disabled = sending !== null || values.callsign.trim() === '';
  return (
    <View style={shared.block}>
      <View style={shared.inlineRow}>
        <TextInput
          value={typed}
          aria-label={t('whois.lookupHeading')}
          placeholder="N0CALL"
          placeholderTextColor={colors.neutral600}
          maxLength={9}
          returnKeyType="search"
          onSubmitEditing={() => send('lookup', values)}
          {...capitals(onChange)}
          style={[shared.input, styles.input]}
        />
        <CommandButton
          tone="main"
          label={t('whois.lookUp')}
          sending={sending === 'lookup'}
          disabled={disabled}
          onPress={() => send('lookup', values)}
        />
      </View>
      <CommandPreview addressee={manifest.callsign} text={textOf('lookup', values)} />
      <CommandButton
        label={t('whois.fullDetails')}
        sending={sending === 'full'}
        disabled={disabled}
        onPress={() => send('full', values)}
      />
      <CommandPreview addressee={manifest.callsign} text={textOf('full', values)} note={t('whois.fullDetailsNote')} />
      <ProblemText text={problem} />
    </View>
  );
}

function Title({ lookup: { callsign, full }, size }: { readonly lookup: WhoisLookupEntry; readonly size?: number }) {
  const styles = useStyles();
  const t = useT();
  return (
    <View style={styles.title}>
      <Callsign value={callsign} size={size} />
      {full && <ServiceMark label={t('whois.fullPill')} />}
    </View>
  );
}

/**
 * The card has three states. A null answer shows the waiting text with the age of the request, and
 * offers nothing to copy. An answer without a record is shown as plain text, since there is
 * nothing to tabulate. Any other answer appears as a table, with the received line below it.
 */
function Result({ lookup }: { readonly lookup: WhoisLookupEntry }) {
  const { colors, type } = useTheme();
  const t = useT();
  const now = useNow(true);
  const { answer, notFound, askedAt } = lookup;
  return (
    <RequestCard
      request={lookup}
      title={<Title lookup={lookup} />}
      stripe={notFound ? colors.neutral400 : colors.brand500}
      waiting={answer === null ? t('whois.noReplyYetMinute', { age: relativeAgePhrase(askedAt, now) }) : null}
      copy={answer === null ? null : { text: lookupAsText(lookup), caption: t('whois.copiesAnswer') }}
    >
      {answer !== null && notFound && (
        <View>
          <Text style={type.bodyStrong}>{t('whois.noRecord')}</Text>
          <Text selectable style={type.body}>
            {answer}
          </Text>
        </View>
      )}
      {answer !== null && !notFound && (
        <>
          <AnswerTable answer={answer} />
          <BotLines label={t('bot.asReceived')} lines={[answer]} />
        </>
      )}
    </RequestCard>
  );
}

interface LookupSheetProps {
  readonly lookup: WhoisLookupEntry | null;
  readonly onClose: () => void;
  readonly onLookAgain: (callsign: string) => void;
}

/**
 * The callbacks take the entry that the sheet hands them, not the lookup prop, which is null while
 * nothing is open.
 */
function LookupSheet({ lookup, onClose, onLookAgain }: LookupSheetProps) {
  const { type } = useTheme();
  const t = useT();
  const router = useRouter();
  const groupSsids = useEngineValue(({ config }) => config.groupStationSsids);
  // Builds a press handler that closes the sheet first and then acts, so the sheet isn't left open
  // over the screen that a route opens.
  const leave = (then: () => void) => () => {
    onClose();
    then();
  };
  return (
    <RequestSheet
      request={lookup}
      onClose={onClose}
      label={({ callsign }) => callsign}
      title={(shown) => <Title lookup={shown} size={18} />}
      body={({ answer }) =>
        answer === null ? (
          <Text style={type.secondary}>{t('bot.noReplyToThisOne')}</Text>
        ) : (
          <>
            <AnswerTable answer={answer} copies />
            <BotLines label={t('bot.asReceived')} lines={[answer]} />
          </>
        )
      }
      actions={(shown) => {
        // The station and message routes get the callsign as the entry has it, while looking again
        // reduces it to the licence. Looking again only fills the field; sending is still up to
        // the user.
        const { callsign, answer } = shown;
        return (
          <>
            {answer !== null && <CopyButton text={lookupAsText(shown)} />}
            <SheetButton label={t('whois.lookAgain')} onPress={leave(() => onLookAgain(licenceOf(callsign)))} />
            <SheetButton
              label={t('whois.station')}
              onPress={leave(() => router.push({ pathname: '/station/[callsign]', params: { callsign } }))}
            />
            <SheetButton
              label={t('whois.message')}
              onPress={leave(() => router.push(conversationRoute(callsign, groupSsids)))}
            />
          </>
        );
      }}
    />
  );
}

function SheetButton({ label, onPress }: { readonly label: string; readonly onPress: () => void }) {
  const shared = useShared();
  return (
    <Touchable role="button" style={shared.miniButton} onPress={onPress}>
      <Text style={shared.miniButtonText}>{label}</Text>
    </Touchable>
  );
}

/**
 * The zero minimum width lets the input shrink below the width of its content, so that the button
 * beside it keeps its place in the row.
 */
const useStyles = makeStyles(() => ({
  input: { flex: 1, minWidth: 0 },
  title: { flexDirection: 'row', alignItems: 'center', gap: 8 },
}));
