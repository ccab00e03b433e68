/*
 * Shows the own grid square and answers how far it is to a typed locator or callsign. The typed
 * text is the one state behind it all: each render resolves it into a lookup, from which the
 * answer, the map's target and the counted event follow. A tap on the map beside the page writes
 * its locator into the same text, just as if it had been typed. Where no map stands beside the
 * page, a row leads to the map page instead.
 */
import { router } from 'expo-router';
import { useEffect, useState } from 'react';
import { ScrollView, Text, TextInput, View } from 'react-native';
import { useStationsValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackEvent } from '../../foundation/reports/analytics';
import { maplibre } from '../../native/map-view';
import {
  Callsign,
  CopyButton,
  fonts,
  makeStyles,
  NavRow,
  onComputer,
  SectionHeading,
  SettingsGroup,
  SettingsPage,
  Touchable,
  useAside,
  useAsideShown,
  useShared,
  useTheme,
  useUnits,
} from '../../ui';
import { GridPlaceLine } from './grid-place';
import { GridSquareMap } from './grid-square-map';
import { describeGridRange, type GridHere, type GridLookup, type GridTarget, resolveGridTarget } from './grid-target';
import { useGridHere } from './use-grid-here';

/**
 * Stands for a square of four characters in the explanation: 1° of latitude is about 111 km.
 */
const SQUARE_KM = 111;
/**
 * A subsquare is 1/24° high, and 111 / 24 = 4.625.
 */
const SUBSQUARE_KM = 4.625;
/**
 * Told to whoever types a bare field such as "JN", which is too large to measure to.
 */
const FIELD_KM = 2000;
/**
 * Six characters, a dash and two digits, as in "N2CALL-12". A locator of eight characters fits as
 * well.
 */
const LONGEST_CALLSIGN = 9;
/** Nobody has looked up what was only typed on the way to something else. */
const SETTLED_MS = 1500;

/** The station's own grid square, and how far it is to another one or to a station. */
export function GridScreen() {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const units = useUnits();
  const { here, asked } = useGridHere();
  const [text, setText] = useState('');
  // Resolved against the stations as they are now, so an answer can change without typing, for
  // instance when a callsign is heard for the first time.
  const lookup = useStationsValue(({ stations }) => resolveGridTarget(text, stations));
  useCountedLookup(lookup);
  const target = lookup.kind === 'target' ? lookup.target : null;
  // Without the map library the key is null and no map is put beside the page.
  useAside(maplibre() ? 'grid-map' : null, () => <GridSquareMap own={here} target={target} onPick={setText} />, {
    fill: true,
  });
  const isMapBeside = useAsideShown();
  const about = t('grid.about', { four: units.distanceApprox(SQUARE_KM), six: units.distanceApprox(SUBSQUARE_KM) });
  // The row to the map page hands over the trimmed text only if it has led to a target. Otherwise
  // that page opens without one and shows its hint.
  return (
    <SettingsPage title={t('grid.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
        <SectionHeading
          label={t('grid.yours.heading')}
          info={{ placement: 'grid-screen', docs: 'grid-squares', text: about }}
        />
        <View style={shared.block}>{here ? <OwnSquare here={here} /> : <NoSquare asked={asked} />}</View>
        {!isMapBeside && (
          <SettingsGroup>
            <NavRow
              title={t('grid.map.show')}
              onPress={() => router.push({ pathname: '/grid-map', params: target ? { q: text.trim() } : {} })}
            />
          </SettingsGroup>
        )}
        <SectionHeading label={t('grid.qrb.heading')} />
        <View style={shared.block}>
          <TextInput
            aria-label={t('grid.qrb.placeholder')}
            placeholder={t('grid.qrb.placeholder')}
            value={text}
            onChangeText={setText}
            autoCapitalize="characters"
            autoCorrect={false}
            autoComplete="off"
            spellCheck={false}
            maxLength={LONGEST_CALLSIGN}
            returnKeyType="done"
            style={shared.input}
          />
          <View>
            <Text style={type.caption}>{t('grid.qrb.hint')}</Text>
            <Answer lookup={lookup} here={here} />
          </View>
        </View>
      </ScrollView>
    </SettingsPage>
  );
}

/**
 * Until the place has been asked for, the detail says that it is still being checked; "unknown" is
 * explained only after that.
 */
function NoSquare({ asked }: { readonly asked: boolean }) {
  const { type } = useTheme();
  const t = useT();
  return (
    <View role="status" style={{ gap: 4 }}>
      <Text style={type.bodyStrong}>{t('grid.yours.unknown')}</Text>
      <Text style={type.caption}>{t(asked ? 'grid.yours.unknownDetail' : 'grid.yours.unknownChecking')}</Text>
    </View>
  );
}

function OwnSquare({ here: { grid, callsign } }: { readonly here: GridHere }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Used when the place carries no callsign, which means that the device gave it. With a callsign,
  // the text names the station whose beacon it came from.
  const byDevice = t(onComputer() ? 'grid.yours.fromFix.computer' : 'grid.yours.fromFix');
  return (
    <View style={styles.lines}>
      <View style={styles.square}>
        <Text selectable style={styles.locator}>
          {grid}
        </Text>
        <CopyButton text={grid} />
      </View>
      <GridPlaceLine grid={grid} style={type.body} />
      <Text style={type.caption}>{callsign === null ? byDevice : t('grid.yours.fromBeacon', { callsign })}</Text>
    </View>
  );
}

/**
 * The live region stays in place even while it is empty, because screen readers announce changes
 * inside a region they already know.
 */
function Answer({ lookup, here }: { readonly lookup: GridLookup; readonly here: GridHere | null }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const units = useUnits();

  // Gives the sentence for whatever can't be measured, and null where none is needed. There is no
  // default case, so a new kind of lookup fails the type check until it has its answer here.
  function advice(): string | null {
    switch (lookup.kind) {
      case 'empty':
        return null;
      case 'tooCoarse':
        return t('grid.qrb.tooCoarse', { distance: units.distanceApprox(FIELD_KM) });
      case 'unreadable':
        return t('grid.qrb.unreadable');
      case 'notHeard':
        return t('grid.qrb.notHeard', { callsign: lookup.callsign });
      case 'target':
        return here ? null : t('grid.qrb.needHome');
    }
  }

  // A target with a known own place has no advice, and Range appears instead; the two don't show
  // together.
  const text = advice();
  return (
    <View aria-live="polite">
      {text !== null && <Text style={[type.secondary, styles.answer]}>{text}</Text>}
      {lookup.kind === 'target' && here && <Range target={lookup.target} here={here} />}
    </View>
  );
}

/**
 * A locator means an area, so its distance comes with an uncertainty. A station has a position of
 * its own, so it gets its source and a button to its page instead.
 */
function Range({ target, here }: { readonly target: GridTarget; readonly here: GridHere }) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const units = useUnits();
  const { range, heading } = describeGridRange(here, target, units);
  return (
    <View style={[styles.lines, styles.answer]}>
      <View style={styles.square}>
        <Text selectable style={styles.locator}>
          {target.grid}
        </Text>
        {target.kind === 'station' && <Callsign value={target.callsign} />}
      </View>
      <GridPlaceLine grid={target.grid} style={type.body} />
      <View style={styles.square}>
        <Text selectable style={styles.range}>
          {range}
        </Text>
        <Text style={type.secondary}>{heading}</Text>
      </View>
      {target.kind === 'grid' ? (
        <Text style={type.caption}>
          {t('grid.qrb.uncertainty', { distance: units.distance(target.uncertaintyKm) })}
        </Text>
      ) : (
        <>
          <Text style={type.caption}>{t('grid.qrb.fromStation', { callsign: target.callsign })}</Text>
          <Touchable
            role="button"
            onPress={() => router.push({ pathname: '/station/[callsign]', params: { callsign: target.callsign } })}
            style={[shared.smallButton, styles.button]}
          >
            <Text style={shared.smallButtonText}>{t('grid.qrb.openStation')}</Text>
          </Touchable>
        </>
      )}
    </View>
  );
}

/**
 * Counts a look-up once its target has stood unchanged for SETTLED_MS. The event carries the kind
 * of target, not the locator or the callsign.
 */
function useCountedLookup(lookup: GridLookup): void {
  const target = lookup.kind === 'target' ? lookup.target : null;
  // Taken apart into plain strings, since a lookup may be a new object with the same content, and
  // that would start the wait again.
  const [kind, grid] = [target?.kind, target?.grid];
  // biome-ignore lint/correctness/useExhaustiveDependencies: another square is another look-up
  useEffect(() => {
    // Text without a target starts no timer.
    if (kind === undefined) return;
    const timer = setTimeout(() => trackEvent('grid', 'lookup', kind), SETTLED_MS);
    // Runs before the next target's timer and when the screen goes: "JN58" followed by "JN58td"
    // within 1.5 seconds counts once.
    return () => clearTimeout(timer);
  }, [kind, grid]);
}

const useStyles = makeStyles(({ colors }) => ({
  lines: { gap: 4 },
  answer: { marginTop: 10 },
  square: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 12, rowGap: 4 },
  locator: { fontFamily: fonts.monoSemi, fontSize: 28, lineHeight: 36, color: colors.text },
  range: { fontFamily: fonts.monoSemi, fontSize: 18, lineHeight: 26, color: colors.text },
  button: { alignSelf: 'flex-start', marginTop: 6 },
}));
