/*
 * Shows the digipeater's settings and its live results on one page. Its parts read the engine's
 * state for themselves through `useEngineValue`, so no settings are handed down as props. Changes
 * go back through `useSaveGateway` as a patch of the digipeater settings, and the page then
 * follows the stored value instead of keeping a copy. The rule list appears just for the custom
 * preset, though the rules of the other presets are stored in the same field.
 */
import { Text } from 'react-native';
import {
  DIGI_BLOCKER_LABEL,
  DIGI_SOURCE_REJECTION_LABEL,
  type DigiPreset,
  digiBlocker,
  presetRules,
  reviewSources,
} from '../../config/digipeater-settings';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import { ForumLink, GroupBody, makeStyles, SettingsGroup, StackedChoice, ToggleRow, useTheme } from '../../ui';
import { ActivityList } from '../igate/activity-list';
import { GatewayPage, GatewayStatus } from '../igate/gateway-page';
import { useSaveGateway } from '../igate/save-gateway';
import { StationLines } from '../igate/station-lines';
import { onOrOff } from '../settings/save-setting';
import { useCoverageAside } from './coverage-aside';
import { DigiRules } from './digi-rule-list';
import { DIGI_TX_LIMIT_PER_FIVE_MINUTES, DIGI_TX_LIMIT_PER_MINUTE } from './digi-rules';

/** Sets up what the station repeats by radio, and shows what it does. */
export function DigipeaterScreen() {
  const t = useT();
  const preset = useEngineValue(({ config }) => config.digipeater.preset);
  useCoverageAside();
  return (
    <GatewayPage title={t('digipeater.title')} intro={t('digipeater.intro')}>
      <Status />
      <SettingsGroup>
        <Enabled />
        <Kind />
      </SettingsGroup>
      {preset === 'custom' && <DigiRules />}
      <Sources />
      <ForumLink place="digipeater" />
      <Activity />
    </GatewayPage>
  );
}

/**
 * Combines the switch in the settings with the counters of the running digipeater. The two can
 * differ: with the switch on but nothing able to transmit, `startedAt` stays 0, so `isRunning` is
 * false while the status text still goes by the switch.
 */
function Status() {
  const t = useT();
  const enabled = useEngineValue(({ config }) => config.digipeater.enabled);
  const counters = useEngineValue(({ digipeater }) => digipeater.counters);
  const blocker = useEngineValue(({ config }) => digiBlocker(config.digipeater, config.channels, config.callsign));

  function status(): string {
    if (!enabled) return t('digipeater.status.off');
    const { holding } = counters;
    return holding > 0 ? t('digipeater.status.holding', { count: holding }) : t('digipeater.status.live');
  }

  // Built on each render, but handed on only once a packet was left out. The limits come from the
  // constants that the limiter itself uses, so text and behaviour change together.
  const limited = t('digipeater.limited', {
    count: counters.limited,
    minute: DIGI_TX_LIMIT_PER_MINUTE,
    five: DIGI_TX_LIMIT_PER_FIVE_MINUTES,
  });
  return (
    <GatewayStatus
      title={t('digipeater.status')}
      status={status()}
      blocker={blocker && t(DIGI_BLOCKER_LABEL[blocker])}
      isRunning={counters.startedAt > 0}
      tiles={(['repeated', 'covered', 'holding'] as const).map((name) => ({
        label: t(`digipeater.counters.${name}`),
        count: counters[name],
      }))}
      explained={t('digipeater.counters.covered.detail')}
      leftOut={counters.limited > 0 ? limited : null}
    />
  );
}

function Enabled() {
  const t = useT();
  const save = useSaveGateway('digipeater');

  // Takes a function instead of a finished patch, because what is written depends on the rules and
  // preset already stored. Switching on with 'fill-in' and no rules also stores the fill-in rules.
  // An empty custom list stays empty, and switching off leaves the rules alone.
  function turn(enabled: boolean) {
    save('digi_enabled', onOrOff(enabled), ({ rules, preset }) => {
      // The preset that stands there from the beginning was never chosen, so its rules aren't there yet.
      const isNew = enabled && rules.length === 0 && preset !== 'custom';
      return isNew ? { enabled, rules: presetRules(preset) } : { enabled };
    });
  }

  return (
    <ToggleRow
      title={t('digipeater.enabled')}
      detail={t('digipeater.enabled.detail')}
      value={useEngineValue(({ config }) => config.digipeater.enabled)}
      onChange={turn}
    />
  );
}

const PRESETS: readonly DigiPreset[] = ['fill-in', 'wide-area', 'custom'];

/**
 * Choosing a ready-made preset writes its rules over the stored ones, including any made by hand.
 * Choosing 'custom' changes the preset alone, so editing begins with whatever rules were stored
 * before.
 */
function Kind() {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const preset = useEngineValue(({ config }) => config.digipeater.preset);
  const save = useSaveGateway('digipeater');
  return (
    <GroupBody>
      <StackedChoice
        title={t('digipeater.preset')}
        value={preset}
        options={PRESETS.map((value) => ({ value, label: t(`digipeater.preset.${value}`) }))}
        onChange={(chosen) =>
          save('digi_preset', chosen, {
            preset: chosen,
            ...(chosen !== 'custom' && { rules: presetRules(chosen) }),
          })
        }
      />
      <Text style={type.caption}>{t(`digipeater.preset.${preset}.detail`)}</Text>
      {preset === 'wide-area' && <Text style={styles.caution}>{t('digipeater.preset.wide-area.caution')}</Text>}
    </GroupBody>
  );
}

/**
 * Switching the restriction off hides the list but doesn't clear it, so the same patterns are back
 * when it is switched on again.
 */
function Sources() {
  const t = useT();
  const { sourcesOnly, sources } = useEngineValue(({ config }) => config.digipeater);
  const save = useSaveGateway('digipeater');
  return (
    <SettingsGroup>
      <ToggleRow
        title={t('digipeater.sourcesOnly')}
        detail={t('digipeater.sourcesOnly.detail')}
        value={sourcesOnly}
        onChange={(on) => save('digi_sources_only', onOrOff(on), { sourcesOnly: on })}
      />
      {sourcesOnly && (
        <GroupBody>
          <StationLines
            label={t('digipeater.sources')}
            detail={t('digipeater.sources.detail', { ssid: 'N0CALL-*', prefix: 'N0CA*' })}
            placeholder={t('digipeater.sources.placeholder')}
            stored={sources}
            review={reviewSources}
            reasons={DIGI_SOURCE_REJECTION_LABEL}
            rejectedKey="digipeater.sources.rejected"
            onCommit={(patterns) => save('digi_sources', String(patterns.length), { sources: patterns })}
          />
        </GroupBody>
      )}
    </SettingsGroup>
  );
}

/**
 * A covered packet has a null `packetId`, because the digipeater records it without storing
 * anything.
 */
function Activity() {
  const t = useT();
  const events = useEngineValue(({ digipeater }) => digipeater.events);
  return (
    <ActivityList
      title={t('digipeater.activity')}
      empty={t('digipeater.activity.empty')}
      entries={events.map(({ kind, summary, packetId }) => ({
        what: t(`digipeater.activity.${kind}`),
        summary,
        packetId,
      }))}
    />
  );
}

/**
 * The colour comes after the spread, or the caption's own colour could override it.
 */
const useStyles = makeStyles(({ stateColors, type }) => ({ caution: { ...type.caption, color: stateColors.failed } }));
