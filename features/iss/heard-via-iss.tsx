/*
 * Shows which stations were heard through the space station, and leads on to each station and to
 * the packet log. While the screen is in focus, useHeardViaIss reads the latest matching packets,
 * sums them up by station and repeats this on a timer. The component draws what the hook last
 * kept, so a later read replaces the rows without emptying them first.
 */
import { router } from 'expo-router';
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { ISS_DIGI_CALLS, type IssHeardStation, summarizeIssHeard } from '../../core';
import { useEngineValue } from '../../engine/use-engine';
import { relativeAgePhrase } from '../../foundation/locale/format-time';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackEvent } from '../../foundation/reports/analytics';
import { timeOfDay } from '../../foundation/time/timing';
import {
  Callsign,
  GroupBody,
  IconChevron,
  NavRow,
  SectionHeading,
  SettingsGroup,
  Touchable,
  useScreenFocused,
  useShared,
  useTheme,
} from '../../ui';

/**
 * Bounds each read, so the packet counts in the rows cover no more than this many packets.
 */
const PACKETS_READ = 500;
const RELOAD_MS = 30_000;

/** The stations that the space station has repeated. */
export function HeardViaIss() {
  const { type } = useTheme();
  const t = useT();
  const heard = useHeardViaIss();

  function openLog() {
    trackEvent('iss', 'open_log');
    // Route parameters are text, hence the conversion of the time.
    router.push({ pathname: '/packet-log', params: { filter: 'iss', filterAt: String(timeOfDay()) } });
  }

  // The heading stands alone until the first read has ended. After that an empty list gets its own
  // sentence, and the way to the log is there in either case.
  return (
    <>
      <SectionHeading label={t('iss.heard.heading')} />
      {heard && (
        <SettingsGroup>
          {heard.length === 0 && (
            <GroupBody>
              <Text style={type.secondary}>{t('iss.heard.empty')}</Text>
            </GroupBody>
          )}
          {heard.map((station) => (
            <HeardRow key={station.callsign} {...station} />
          ))}
          <NavRow title={t('iss.heard.log')} onPress={openLog} />
        </SettingsGroup>
      )}
    </>
  );
}

/**
 * A row of the operator's own gets both a highlight and a tag.
 */
function HeardRow({ callsign, packets, lastAt, mine }: IssHeardStation) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  return (
    <Touchable
      role="button"
      onPress={() => router.push({ pathname: '/station/[callsign]', params: { callsign } })}
      wash
      style={[shared.groupRow, mine && shared.groupRowAttention]}
    >
      <View style={shared.rowText}>
        <View style={shared.groupTitleRow}>
          <Callsign value={callsign} />
          {mine && (
            <View style={shared.likelyTag}>
              <Text style={shared.likelyText}>{t('iss.heard.you')}</Text>
            </View>
          )}
        </View>
        <Text style={type.caption}>{t('iss.heard.row', { count: packets, age: relativeAgePhrase(lastAt) })}</Text>
      </View>
      <IconChevron />
    </Touchable>
  );
}

/** Null until they have been read once. */
function useHeardViaIss(): readonly IssHeardStation[] | null {
  const focused = useScreenFocused();
  const listPackets = useEngineValue((engine) => engine.listPackets);
  // Not used in the read itself: as a dependency of the effect, a change of it starts a fresh read
  // without waiting for the timer.
  const viaIssStations = useEngineValue((engine) => engine.viaIssStations);
  const call = useEngineValue(({ identity }) => identity.call);
  // A first read that fails turns null into an empty list, so the section still appears.
  const [heard, setHeard] = useState<readonly IssHeardStation[] | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever gets through is shown at once
  useEffect(() => {
    // Out of focus there is neither a read nor a timer. Coming back runs the effect again and
    // reads at once.
    if (!focused) return;
    // Belongs to one run of the effect. A slow read that ends after the cleanup finds it false and
    // can't overwrite what a newer run has set.
    let isWanted = true;
    async function load() {
      const packets = await listPackets({ repeatedBy: ISS_DIGI_CALLS, limit: PACKETS_READ });
      if (isWanted) setHeard(summarizeIssHeard(packets, call));
    }
    // What was read before stays, and the next turn tries again.
    const reload = () => void load().catch(() => isWanted && setHeard((known) => known ?? []));
    // An interval first fires after its full 30 seconds, so the first read is started by hand.
    reload();
    const timer = setInterval(reload, RELOAD_MS);
    return () => {
      isWanted = false;
      clearInterval(timer);
    };
  }, [focused, listPackets, viaIssStations, call]);
  return heard;
}
