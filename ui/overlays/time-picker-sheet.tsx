/*
 * Lets the user set a time of the day in a sheet, by typing it or by pressing chips for hour, half
 * and minute. Both ways lead into one draft, which holds the last valid time and the text in the
 * field; the chips and the field are drawn from it. The caller hears of the time only when "Done"
 * is pressed, and any other way of closing leaves its value as it was. The draft is made anew from
 * the props each time the sheet opens.
 */
import { useState } from 'react';
import { ScrollView, Text, TextInput, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { formatMinute, parseClockText } from '../../foundation/time/clock-text';
import { fonts, makeStyles, radius, useTheme } from '../theme';
import { Touchable } from '../touchable';
import { Sheet } from './sheet';

interface TimePickerSheetProps {
  readonly visible: boolean;
  readonly title: string;
  /** The minute of the day, 0 to 1439. */
  readonly value: number;
  readonly hour12?: boolean;
  readonly onClose: () => void;
  /** Called before `onClose`, and only by "Done". */
  readonly onPick: (minute: number) => void;
}

/**
 * The text may run ahead of the time: while it can't be read, `hour` and `minute` still hold the
 * last time that could.
 */
interface Draft {
  readonly hour: number;
  readonly minute: number;
  readonly text: string;
}

const HOURS = Array.from({ length: 24 }, (_, hour) => hour);
/**
 * 1 to 12 as on a clock face. 12 stands for hour 0 of its half, which is why the chips work with
 * `shown % 12`.
 */
const HOURS_OF_HALF = Array.from({ length: 12 }, (_, index) => index + 1);
/**
 * Steps of five, 0 to 55. A typed minute in between, such as 22, is kept, but no chip is marked
 * for it.
 */
const MINUTES = Array.from({ length: 12 }, (_, index) => index * 5);

const twoDigits = (value: number) => String(value).padStart(2, '0');

/** Picks a time of the day, typed or by chips. Text that isn't a time leaves the last one standing. */
export function TimePickerSheet({ visible, title, value, hour12 = false, onClose, onPick }: TimePickerSheetProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const [draft, setDraft] = useState(() => draftOf(value, hour12));
  // The props that were last looked at, so that a change can be told from an ordinary redraw.
  const [takenFrom, setTakenFrom] = useState({ visible, value, hour12 });
  // Set while drawing: React starts over before the old draft is seen, and the equal values then
  // end the loop. Opening counts as a change even with the same value, so an edit that was given
  // up doesn't come back. A new value or clock style while the sheet is open replaces what was
  // being entered.
  if (takenFrom.visible !== visible || takenFrom.value !== value || takenFrom.hour12 !== hour12) {
    setTakenFrom({ visible, value, hour12 });
    // On closing the draft stays, so the time doesn't jump back while the sheet goes away.
    if (visible) setDraft(draftOf(value, hour12));
  }

  const { hour, minute, text } = draft;
  // Writes the text anew as well, so a chip also replaces typed text that couldn't be read.
  const pick = (next: number) => setDraft(draftOf(next, hour12));
  // The hours to add for the current half, so that an hour chip stays within it: in the PM half
  // "7" gives 7 + 12 = 19, and "12" gives 0 + 12 = 12.
  const half = hour < 12 ? 0 : 12;

  // The text stays exactly as typed; putting the formatted time in its place would change it under
  // the user's fingers. After 19:45, "6:2" changes only the text, while "6:20" sets hour 6 and
  // minute 20 too.
  function write(typed: string) {
    const read = parseClockText(typed);
    setDraft(read === null ? { ...draft, text: typed } : { ...draftOf(read, hour12), text: typed });
  }

  // Hands over the last valid time even when the text can't be read. 19:45 goes out as 19 × 60 +
  // 45 = 1185.
  function done() {
    onPick(hour * 60 + minute);
    onClose();
  }

  // AM and PM keep the place on the clock face: from 19:45, AM gives (19 % 12) × 60 + 45 = 465,
  // which is 7:45. Text that can't be read only changes the field's border. Taps are let through
  // while the keyboard is open, or the first one on a chip would just close it.
  return (
    <Sheet visible={visible} onClose={onClose} label={title} keyboard>
      <View style={styles.header}>
        <Text style={[type.sectionLabel, styles.title]}>{title}</Text>
        <TextInput
          value={text}
          onChangeText={write}
          aria-label={title}
          maxLength={8}
          keyboardType={hour12 ? 'default' : 'numbers-and-punctuation'}
          autoCapitalize="characters"
          autoCorrect={false}
          style={[styles.box, parseClockText(text) === null && styles.unreadable]}
        />
      </View>
      <ScrollView style={styles.choices} keyboardShouldPersistTaps="handled">
        <Text style={[type.caption, styles.groupLabel]}>{t('iss.picker.hours')}</Text>
        <View style={styles.chips}>
          {hour12
            ? HOURS_OF_HALF.map((shown) => (
                <Chip
                  key={shown}
                  label={String(shown)}
                  selected={hour % 12 === shown % 12}
                  onPress={() => pick(((shown % 12) + half) * 60 + minute)}
                />
              ))
            : HOURS.map((shown) => (
                <Chip
                  key={shown}
                  label={twoDigits(shown)}
                  selected={hour === shown}
                  onPress={() => pick(shown * 60 + minute)}
                />
              ))}
        </View>
        {hour12 && (
          <View style={[styles.chips, styles.halves]}>
            <Chip label="AM" selected={half === 0} onPress={() => pick((hour % 12) * 60 + minute)} />
            <Chip label="PM" selected={half === 12} onPress={() => pick(((hour % 12) + 12) * 60 + minute)} />
          </View>
        )}
        <Text style={[type.caption, styles.groupLabel]}>{t('iss.picker.minutes')}</Text>
        <View style={styles.chips}>
          {MINUTES.map((shown) => (
            <Chip
              key={shown}
              label={`:${twoDigits(shown)}`}
              selected={minute === shown}
              onPress={() => pick(hour * 60 + shown)}
            />
          ))}
        </View>
      </ScrollView>
      <Touchable role="button" onPress={done} style={({ pressed }) => [styles.done, pressed && styles.pressed]}>
        <Text style={styles.doneLabel}>{t('common.done')}</Text>
      </Touchable>
    </Sheet>
  );
}

/**
 * Expects 0 to 1439: 1185 becomes hour 19 and minute 45, while 1440 would become an hour 24 that
 * the day doesn't have.
 */
function draftOf(minuteOfDay: number, hour12: boolean): Draft {
  return {
    hour: Math.floor(minuteOfDay / 60),
    minute: minuteOfDay % 60,
    text: formatMinute(minuteOfDay, hour12),
  };
}

interface ChipProps {
  readonly label: string;
  readonly selected: boolean;
  readonly onPress: () => void;
}

/**
 * Keeps no state of its own. Whether it is marked follows from the draft, so typing moves the mark
 * just as pressing does.
 */
function Chip({ label, selected, onPress }: ChipProps) {
  const styles = useStyles();
  return (
    <Touchable
      role="button"
      aria-selected={selected}
      onPress={onPress}
      style={({ pressed }) => [styles.chip, selected && styles.chipSelected, pressed && styles.pressed]}
    >
      <Text style={[styles.chipLabel, selected && styles.chipLabelSelected]}>{label}</Text>
    </Touchable>
  );
}

/**
 * The chips scroll within a height of 360, while the text field above and "Done" below lie outside
 * that list and don't scroll with it.
 */
const useStyles = makeStyles(({ colors }) => ({
  header: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingTop: 12,
    paddingBottom: 8,
  },
  title: { flex: 1 },
  box: {
    width: 112,
    height: 40,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: radius.control,
    backgroundColor: colors.surfaceRaised,
    color: colors.text,
    fontFamily: fonts.monoSemi,
    fontSize: 16,
    textAlign: 'center',
  },
  unreadable: { borderColor: colors.brand700 },
  choices: { maxHeight: 360, flexGrow: 0, paddingHorizontal: 16 },
  groupLabel: { marginTop: 8, marginBottom: 6 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  halves: { marginTop: 8 },
  chip: {
    minWidth: 52,
    minHeight: 34,
    paddingHorizontal: 8,
    borderRadius: radius.pill,
    backgroundColor: colors.surface,
    alignItems: 'center',
    justifyContent: 'center',
  },
  chipSelected: { backgroundColor: colors.text },
  chipLabel: { fontFamily: fonts.monoSemi, fontSize: 13, color: colors.text },
  chipLabelSelected: { color: colors.bg },
  done: {
    minHeight: 44,
    marginTop: 12,
    marginHorizontal: 16,
    borderRadius: radius.control,
    backgroundColor: colors.brand500,
    alignItems: 'center',
    justifyContent: 'center',
  },
  doneLabel: { fontFamily: fonts.heading, fontSize: 14, color: colors.onBrand },
  pressed: { opacity: 0.7 },
}));
