/*
 * Lists the station's beacons with a switch and a status line for each, offers to add another, and
 * draws the separate row of the emergency beacon. The rows read the configuration and the running
 * beacon from the engine, and changes go back through the beacon writer or `updateConfig`, so no
 * copy of a profile is kept here. Opening a page is left to the caller: the list hands over a
 * link, and the emergency row reports the press.
 */
import type { Href } from 'expo-router';
import { StyleSheet, Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import {
  IconChevron,
  IconEmergency,
  IconPlus,
  makeStyles,
  NavRow,
  radius,
  SectionHeading,
  SymbolGlyph,
  TapSwitch,
  Touchable,
  useNow,
  useShared,
  useTheme,
  useUnits,
} from '../../../ui';
import {
  type BeaconProfile,
  beaconName,
  describeBeaconProfile,
  isPrimaryBeacon,
  newBeaconProfile,
} from '../../beacon/beacon-profile';
import { useBeaconWriter } from '../../beacon/beacon-writer';
import { isUnheard } from '../../beacon/unheard-emergency';

export interface BeaconRowsProps {
  /** The id of the beacon whose page stands beside the list. */
  readonly openBeacon?: string;
  /**
   * Gets the link to a beacon's page, both when a row is pressed and after a beacon was added.
   */
  readonly openRow: (href: Href) => void;
}

/** Everything that the station beacons, each with its switch. */
export function BeaconRows({ openBeacon, openRow }: BeaconRowsProps) {
  const t = useT();
  const beacons = useEngineValue(({ config }) => config.beacons);
  return (
    <>
      <SectionHeading label={t('radio.section.beacons')} />
      {beacons.map((profile) => (
        <BeaconRow
          key={profile.id}
          profile={profile}
          selected={profile.id === openBeacon}
          onPress={() => openRow(beaconHref(profile.id))}
        />
      ))}
      <AddBeacon openRow={openRow} />
    </>
  );
}

interface BeaconRowProps {
  readonly profile: BeaconProfile;
  readonly selected: boolean;
  readonly onPress: () => void;
}

/**
 * The row is a stack. The button that opens the page fills it and is drawn first, the texts and
 * the icons above it let touches through, and the switch takes its own. A sibling that lacks
 * `pointerEvents="none"` would block the button beneath it.
 */
function BeaconRow({ profile, selected, onPress }: BeaconRowProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type, colors } = useTheme();
  const t = useT();
  const { system } = useUnits();
  const writer = useBeaconWriter(profile.id);
  const callsign = useEngineValue(({ config }) => config.callsign.trim());
  const isStation = isPrimaryBeacon(profile);
  // A missing callsign is flagged on the primary beacon alone; the other rows look the same with
  // or without one.
  const isNameless = isStation && callsign === '';
  const { enabled, symbolTable, symbolCode } = profile;
  const name = beaconName(profile);

  // Serves both the caption and the button's label, so that a screen reader hears what the row
  // shows. The primary beacon puts the callsign before its description, or asks for one in place
  // of both.
  function description(): string {
    const describe = describeBeaconProfile(profile, system);
    if (!isStation) return describe;
    return isNameless ? t('radio.beacon.setCallsign') : t('radio.beacon.primaryStatus', { callsign, describe });
  }

  return (
    <View style={[shared.navRow, isNameless && shared.navRowAttention, selected && shared.rowSelected]}>
      {/* Screen readers find nothing inside a button, so the one that opens the page lies under the switch. */}
      <Touchable
        role="button"
        aria-label={`${name}, ${description()}`}
        aria-current={selected ? 'page' : undefined}
        scaleTo={1}
        onPress={onPress}
        wash
        style={styles.under}
      />
      <View pointerEvents="none" style={shared.leadingBox}>
        <SymbolGlyph table={symbolTable} code={symbolCode} size={20} />
      </View>
      <View pointerEvents="none" style={shared.rowText}>
        <Text numberOfLines={1} style={type.bodyStrong}>
          {name}
        </Text>
        <Text numberOfLines={1} style={[type.caption, isNameless && { color: colors.brand700 }]}>
          {description()}
        </Text>
        {enabled && <OnAir id={profile.id} />}
      </View>
      <TapSwitch
        value={enabled}
        label={name}
        onChange={(on) => detached('radio.setProfileEnabled', writer.setEnabled(on))}
      />
      <View pointerEvents="none">
        <IconChevron />
      </View>
    </View>
  );
}

/** How the beacon fares: what keeps it off the air, or when it last went out. */
function OnAir({ id }: { readonly id: string }) {
  const { type, stateColors } = useTheme();
  const t = useT();
  // Undefined while the station isn't running, and also when the running station has no entry for
  // this id.
  const status = useEngineValue(({ beacon }) =>
    beacon.kind === 'running' ? beacon.profiles.find((profile) => profile.id === id) : undefined,
  );
  const lastAt = status?.lastBeaconAt ?? null;
  // The clock is needed just for the age of the last beacon, so it rests until there is one.
  const now = useNow(lastAt !== null);
  // A problem goes before the last sending: a beacon that went out earlier and is now held up
  // shows the problem, not its age.
  if (status?.problem) return <Text style={[type.caption, { color: stateColors.failed }]}>{status.problem}</Text>;
  // Enabled, but without a problem or a first sending, the beacon gets no line.
  if (!status || lastAt === null) return null;
  return (
    <Text numberOfLines={1} style={[type.caption, { color: stateColors.delivered }]}>
      {t('radio.beacon.sent', { count: status.beaconCount, age: relativeAgePhrase(lastAt, now) })}
    </Text>
  );
}

function AddBeacon({ openRow }: Pick<BeaconRowsProps, 'openRow'>) {
  const shared = useShared();
  const { type, stateColors } = useTheme();
  const t = useT();
  const updateConfig = useEngineValue((engine) => engine.updateConfig);

  // Builds the profile inside the updater, from the list that the update itself works on, so that
  // the new one is appended to the current beacons and not to those of the last render.
  async function add() {
    let added = '';
    await updateConfig(({ beacons }) => {
      const profile = newBeaconProfile(beacons);
      // Carries the id out of the updater. It is an empty string until the updater has run, which
      // is one more reason to await the update before opening the page.
      added = profile.id;
      return { beacons: [...beacons, profile] };
    });
    // Its page finds the beacon only now.
    openRow(beaconHref(added));
  }

  return (
    <Touchable role="button" onPress={() => detached('radio.addBeacon', add())} style={shared.navRow}>
      <IconPlus size={18} color={stateColors.delivered} />
      <Text style={type.bodyStrong}>{t('radio.addBeacon')}</Text>
    </Touchable>
  );
}

/**
 * The one place that builds the link to a beacon's page, so that the rows and the add button lead
 * to the same route.
 */
function beaconHref(id: string): Href {
  return { pathname: '/radio/beacon/[id]', params: { id } };
}

export interface EmergencyRowProps {
  readonly selected?: boolean;
  readonly onPress: () => void;
}

export function EmergencyRow({ selected, onPress }: EmergencyRowProps) {
  const styles = useStyles();
  const { colors, stateColors } = useTheme();
  const t = useT();
  const active = useEngineValue(({ config }) => config.emergencyActive);
  const unheard = useEngineValue(isUnheard);
  // Matters only while the emergency is active; otherwise the row reads as off, whatever `unheard`
  // says.
  const activeStatus = unheard ? 'emergencyBanner.notTransmitting' : 'radio.emergency.active';
  return (
    <View style={styles.apart}>
      <NavRow
        title={t('radio.emergencyBeacon')}
        status={t(active ? activeStatus : 'radio.emergencyBeacon.off')}
        statusLines={2}
        leading={<IconEmergency color={active ? stateColors.failed : colors.text} />}
        attention={active}
        selected={selected}
        onPress={onPress}
      />
    </View>
  );
}

/**
 * `under` stretches the page button over the whole row without taking up space in its layout, and
 * `apart` sets the emergency row off from what stands above it.
 */
const useStyles = makeStyles(() => ({
  under: { ...StyleSheet.absoluteFill, borderRadius: radius.card },
  apart: { marginTop: 12 },
}));
