/*
 * Draws the card for one waiting chaser: who and where they are, what they said, what went wrong,
 * and the answer that can go back. The card keeps no answer of its own; the text, the writing flag
 * and the busy flags come in as props, and changes leave through callbacks. Fill-in values are
 * gathered once at the top and handed down as one `fill` function, so the chip labels, the length
 * check, the preview and the confirmed text agree.
 */
import { type ReactNode, useRef } from 'react';
import { Text, TextInput, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../../foundation/time/timing';
import type { Station } from '../../../storage';
import { Callsign, makeStyles } from '../../../ui';
import { useGridPlace } from '../../grid/grid-place';
import type { OtaContact } from '../bot/session';
import { OtaCard, OtaChip, OtaPrimaryButton } from '../kit';
import { dayPartFor, placeOf, reachBetween } from '../people/places';
import { fillIn } from '../texts/fill-ins';
import { OTA_MESSAGE_LIMIT } from '../texts/saved-messages';
import { useDayPartWords, useOtaFillValues, useOwnPlace, useReachWords } from '../texts/use-fill-values';
import { useOtaStyles } from '../use-ota-styles';

/** A text that may go back with a QSL. */
export interface QslChoice {
  readonly id: string;
  /**
   * Holds the fill-ins as typed. The card marks a choice as selected by comparing this text with
   * `raw`, so two choices with equal texts would both light up.
   */
  readonly text: string;
}

interface OtaWaitingCardProps {
  readonly contact: OtaContact;
  readonly station: Station | null;
  readonly country: string | null;
  /** When the chaser called. */
  readonly time: string;
  /** The one to answer first. */
  readonly attention: boolean;
  readonly notes: readonly string[];
  /**
   * Each string also serves as its React key, so no two may be equal.
   */
  readonly problems: readonly string[];
  /** Stands in place of the answer where the last one was given up. */
  readonly gaveUp: ReactNode;
  /** The answer with its fill-ins as they were typed. */
  readonly raw: string;
  readonly onRaw: (text: string) => void;
  readonly options: readonly QslChoice[];
  /** The host writes an answer of their own. */
  readonly writing: boolean;
  readonly onWriting: (writing: boolean) => void;
  readonly sending: boolean;
  readonly disabled: boolean;
  /** Takes the answer as it goes out. */
  readonly onConfirm: (text: string) => void;
  readonly via: ReactNode;
  readonly preview: (text: string) => ReactNode;
  readonly onInputFocus: (field: TextInput) => void;
}

/**
 * Caps what is typed, before the fill-ins. The limit for what goes out is checked separately in
 * `Answer`, because filling in can change the length.
 */
const LONGEST_TYPED = 80;

/** A chaser who waits for a QSL. */
export function OtaWaitingCard(props: OtaWaitingCardProps) {
  const { contact, time, attention, problems, gaveUp } = props;
  const ota = useOtaStyles();
  const styles = useStyles();
  // Station and country come after the spread, so they win over fields of the same name in the
  // contact.
  const values = useOtaFillValues({ ...contact, station: props.station, country: props.country });
  // The answer shows only while `gaveUp` is null or undefined; `false` would hide it and leave
  // nothing in its place.
  return (
    <OtaCard tone={attention ? 'attention' : 'plain'}>
      <View style={styles.head}>
        <Callsign value={contact.callsign} size={17} link />
        <Text numberOfLines={1} style={[ota.title, styles.name]}>
          {values.name}
        </Text>
        <Text style={ota.meta}>{time}</Text>
      </View>
      <Whereabouts {...props} />
      {contact.message !== '' && (
        <View style={ota.said}>
          <Text style={ota.body}>{contact.message}</Text>
        </View>
      )}
      {problems.map((problem) => (
        <Text key={problem} style={ota.problem}>
          {problem}
        </Text>
      ))}
      {gaveUp ?? <Answer {...props} fill={(text) => fillIn(text, values)} />}
    </OtaCard>
  );
}

function Whereabouts({ contact, station, notes }: Pick<OtaWaitingCardProps, 'contact' | 'station' | 'notes'>) {
  const ota = useOtaStyles();
  const t = useT();
  const reachWords = useReachWords();
  const dayPartWords = useDayPartWords();
  const own = useOwnPlace();
  const { grid } = contact;
  const place = useGridPlace(grid);
  const reach = reachBetween(own, placeOf(station, grid));
  const distance = reachWords(reach);
  // Missing parts are dropped before joining, so no stray dot appears: grid FN31 with a place
  // named "A, B, C" gives "FN31 · A, B", and without a place just "FN31".
  const where = [grid, place && withoutCountry(place.name)].filter(Boolean).join(' · ');
  const part = dayPartFor({ station, grid }, timeOfDay());
  const more = [part && dayPartWords(part), ...notes].filter(Boolean).join(' · ');
  return (
    <View>
      {(where !== '' || distance !== null) && (
        <Text numberOfLines={2} style={ota.meta}>
          {where}
          {where !== '' && distance !== null && ' · '}
          {distance !== null && (
            <Text style={ota.metaStrong}>{reach?.exact ? distance : t('ota.about', { distance })}</Text>
          )}
        </Text>
      )}
      {more !== '' && <Text style={ota.meta}>{more}</Text>}
    </View>
  );
}

/** A town with its region needs no country beside it. */
export function withoutCountry(name: string): string {
  const parts = name.split(', ');
  // Only names of three or more parts lose their last one: "Town, Region, Country" becomes "Town,
  // Region", while "Town, Country" stays whole.
  return parts.length < 3 ? name : parts.slice(0, -1).join(', ');
}

function Answer(props: OtaWaitingCardProps & { readonly fill: (text: string) => string }) {
  const { contact, raw, onRaw, options, writing, onWriting, sending, disabled, onConfirm, via, preview, fill } = props;
  const ota = useOtaStyles();
  const t = useT();
  const { callsign } = contact;
  const text = fill(raw);
  // Counts the filled-in text, not the typed one. Three characters past the limit gives 3, which
  // is shown and blocks the button; zero or less means it fits.
  const over = text.length - OTA_MESSAGE_LIMIT.qsl;

  // Writing has to end too, or the own-words field would stay open and no choice would look
  // selected. The choice replaces whatever was typed, whereas opening the field keeps the current
  // text as a starting point.
  function choose(choice: QslChoice) {
    onWriting(false);
    onRaw(choice.text);
  }

  // The line with the outgoing text appears only while writing, and only if filling in changed
  // more than the outer spaces; the chips already show their filled-in texts.
  return (
    <>
      <View role="radiogroup" aria-label={t('ota.contacts.sayBack', { callsign })} style={ota.chipRow}>
        {options.map((option) => (
          <OtaChip
            key={option.id}
            wrap
            tone="brand"
            label={fill(option.text) || t('ota.contacts.bareQsl')}
            selected={!writing && raw === option.text}
            onPress={() => choose(option)}
          />
        ))}
        <OtaChip tone="brand" label={t('ota.contacts.write')} selected={writing} onPress={() => onWriting(true)} />
      </View>
      {writing && <OwnWords {...props} />}
      {writing && text !== raw.trim() && <Text style={ota.mono}>{`${t('ota.fillIn.goesOut')}: ${text}`}</Text>}
      {over > 0 && <Text style={ota.problem}>{t('ota.fillIn.tooLong', { over })}</Text>}
      <OtaPrimaryButton
        label={t(sending ? 'ota.contacts.confirming' : 'ota.contacts.confirmShort')}
        accessibilityLabel={t('ota.contacts.confirm', { callsign })}
        disabled={disabled || over > 0}
        onPress={() => onConfirm(text)}
      />
      {via}
      {preview(text)}
    </>
  );
}

/**
 * Mounted only while the host writes. `autoFocus` then fires `onFocus`, which hands the field to
 * the parent without a tap. It edits the raw text, so fill-ins stay visible as names.
 */
function OwnWords({ contact, raw, onRaw, onInputFocus }: OtaWaitingCardProps) {
  const ota = useOtaStyles();
  const t = useT();
  const field = useRef<TextInput>(null);
  const label = t('ota.contacts.sayBack', { callsign: contact.callsign });
  return (
    <TextInput
      ref={field}
      autoFocus
      value={raw}
      onChangeText={onRaw}
      maxLength={LONGEST_TYPED}
      placeholder={label}
      aria-label={label}
      onFocus={() => field.current && onInputFocus(field.current)}
      style={ota.input}
    />
  );
}

/**
 * The name takes the leftover width and may shrink below its content, so a long one is cut instead
 * of pushing the time out of the row.
 */
const useStyles = makeStyles(() => ({
  head: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  name: { flex: 1, minWidth: 0 },
}));
