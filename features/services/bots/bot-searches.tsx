/*
 * Shows the searches made with a bot, whichever kind they are: the newest as a card, the earlier
 * ones as rows, and a pressed row in a sheet. What differs between bots comes in as functions that
 * describe a search, put it into text and lay out its results. The last search of the list is
 * taken as the current one, so the order of the list matters.
 */
import { type ReactNode, useState } from 'react';
import { Text } from 'react-native';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { CopyButton, SectionHeading, useNow, useTheme } from '../../../ui';
import type { BotSearch } from './bot-requests';
import { BotLines, EarlierRequests, RequestCard, RequestSheet } from './request-result';

interface BotSearchesProps<Search> {
  /** Oldest first. */
  readonly searches: readonly Search[];
  readonly heading: string;
  readonly earlierHeading: string;
  /** Tells that the bot doesn't know where the station is. */
  readonly beaconHint: string;
  readonly notesLabel?: string;
  readonly describe: (search: Search) => string;
  readonly asText: (search: Search) => string;
  readonly row: (search: Search) => { readonly title: string; readonly detail: string };
  /** What was found, and the lines that don't stand there as they came. Null while there is nothing. */
  readonly found: (search: Search) => { readonly shown: ReactNode; readonly received: readonly string[] } | null;
}

/** The searches by a bot that looks around the station: the last one in full, the others as rows. */
export function BotSearches<Search extends BotSearch>(props: BotSearchesProps<Search>) {
  const { searches, heading, earlierHeading, beaconHint, notesLabel, describe, asText, row, found } = props;
  const { type } = useTheme();
  const t = useT();
  const now = useNow(true);
  // The id is kept and not the search, as searches are derived anew from the messages. A reply
  // that comes while the sheet is open thus shows up in it.
  const [openId, setOpenId] = useState<string | null>(null);
  const current = searches.at(-1);
  if (!current) return null;
  const result = found(current);
  // A line of no known form is an answer too, so notes alone end the waiting text. They don't
  // bring the copy button, which needs a result.
  const isSilent = !result && current.notes.length === 0;
  const title = (search: Search) => <Text style={type.bodyStrong}>{describe(search)}</Text>;
  // Of the searches a, b and c, the card shows c and the rows show b, then a. The slice makes a
  // copy, so reversing it leaves the given list in order.
  return (
    <>
      <SectionHeading label={heading} />
      <RequestCard
        request={current}
        title={title(current)}
        waiting={isSilent ? t('bot.noReplyYetHalfMinute', { age: relativeAgePhrase(current.askedAt, now) }) : null}
        copy={result && { text: asText(current), caption: t('bot.copiesLines') }}
      >
        {result?.shown}
        {current.needsBeacon && <Text style={type.body}>{beaconHint}</Text>}
        <BotLines label={notesLabel} lines={current.notes} />
        <BotLines label={t('bot.asReceived')} lines={result?.received ?? []} />
      </RequestCard>
      <EarlierRequests
        heading={earlierHeading}
        requests={searches.slice(0, -1).reverse()}
        row={(search) => {
          // Within this function the name stands for the row's text and hides the outer title
          // function.
          const { title, detail } = row(search);
          return { title: <Text style={type.callsign}>{title}</Text>, detail };
        }}
        onOpen={setOpenId}
      />
      <RequestSheet
        request={searches.find(({ id }) => id === openId) ?? null}
        onClose={() => setOpenId(null)}
        label={describe}
        title={title}
        body={(search) => <SheetBody notes={search.notes} result={found(search)} />}
        actions={(search) => <CopyButton text={asText(search)} />}
      />
    </>
  );
}

interface SheetBodyProps {
  readonly notes: readonly string[];
  readonly result: ReturnType<BotSearchesProps<BotSearch>['found']>;
}

function SheetBody({ notes, result }: SheetBodyProps) {
  const { type } = useTheme();
  const t = useT();
  // An earlier search is no longer waited for, so it gets a plain statement in place of the card's
  // text with the age.
  if (!result && notes.length === 0) return <Text style={type.secondary}>{t('bot.noReplyToThisOne')}</Text>;
  return (
    <>
      {result?.shown}
      <BotLines lines={notes} />
      <BotLines label={t('bot.asReceived')} lines={result?.received ?? []} />
    </>
  );
}
