/*
 * Lets the user choose a limit for the map cache, see how much is held and erase it. The measured
 * size lives at the top of the screen in useMeasured. Limit and Clear receive its measure function
 * and call it once their native call has finished, and Held shows the result. The limit itself is
 * not kept here but in the engine's config, which Limit writes and both Limit and Held read.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackSettingChanged } from '../../foundation/reports/analytics';
import {
  applyMapCacheSize,
  cacheLiesOn,
  clearMapCache,
  isTileCacheAvailable,
  measureMapCacheBytes,
} from '../../native/map-cache';
import {
  ForumLink,
  formatBytes,
  GroupBody,
  LearnMore,
  makeStyles,
  SettingsGroup,
  SettingsPage,
  Touchable,
  useShared,
  useTheme,
  WideButton,
} from '../../ui';
import { OptionList } from '../messages/settings/option-list';
import { MAP_CACHE_OPTIONS, mapCacheLabel } from './map-cache-options';

/** How much of the viewed map is kept for where there is no network. */
export function MapCacheScreen() {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const { bytes, measure } = useMeasured();
  return (
    <SettingsPage title={t('mapCache.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        {!isTileCacheAvailable() && (
          <View role="alert" style={shared.errorBlock}>
            <Text style={type.secondary}>{t(cacheLiesOn === 'phone' ? 'mapCache.noModule' : 'mapCache.web')}</Text>
          </View>
        )}
        <Limit onChanged={measure} />
        <Held bytes={bytes} />
        <Clear onCleared={measure} />
        <LearnMore slug="map" placement="settings-map-cache" />
        <ForumLink place="map" />
      </ScrollView>
    </SettingsPage>
  );
}

/** Undefined until it was measured, null where nothing can be. */
function useMeasured() {
  const [bytes, setBytes] = useState<number | null>();
  // A ref, so that a measurement under way reads the present value after its wait and not the one
  // from the render that began it.
  const isOpen = useRef(true);
  // The empty dependency list keeps this the same function for the life of the component. A new
  // one at each render would make the effect below measure again each time.
  const measure = useCallback(async () => {
    const measured = await measureMapCacheBytes();
    if (isOpen.current) setBytes(measured);
  }, []);
  useEffect(() => {
    // An effect can be cleaned up and run again on the same component, as React's strict mode does
    // in development. Without this the ref would stay false and later measurements would be
    // dropped.
    isOpen.current = true;
    detached('mapCache.measure', measure());
    return () => {
      isOpen.current = false;
    };
  }, [measure]);
  return { bytes, measure };
}

function Limit({ onChanged }: { readonly onChanged: () => Promise<void> }) {
  const t = useT();
  // A limit that is not on offer, such as 300, becomes '300' below and equals no option's value.
  const megabytes = useEngineValue(({ config }) => config.mapCacheMb);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);

  // The list deals in strings, so '250' goes to the report as it is and to the config and the
  // cache as 250. The steps run strictly in turn: if one fails, those after it are skipped and the
  // failure ends up in detached.
  async function choose(picked: string) {
    trackSettingChanged('map_cache_mb', picked);
    await updateConfig({ mapCacheMb: Number(picked) });
    // The size is measured once it holds.
    await applyMapCacheSize(Number(picked));
    await onChanged();
  }

  return (
    <SettingsGroup title={t('mapCache.limit')} detail={t('mapCache.intro')}>
      <OptionList
        label={t('mapCache.limit')}
        value={String(megabytes)}
        options={MAP_CACHE_OPTIONS.map((option) => ({
          value: String(option.megabytes),
          label: mapCacheLabel(option.megabytes, t),
          detail: t(option.note),
        }))}
        onChange={(picked) => detached('mapCache.limit', choose(picked))}
      />
    </SettingsGroup>
  );
}

/**
 * The keys are the values of cacheLiesOn, and the constant assertion keeps each message key a
 * literal instead of a plain string.
 */
const PLACES = {
  phone: 'mapCache.onThisPhone',
  computer: 'mapCache.onThisComputer',
  browser: 'mapCache.inThisBrowser',
} as const;

function Held({ bytes }: { readonly bytes: number | null | undefined }) {
  const { type } = useTheme();
  const t = useT();
  const megabytes = useEngineValue(({ config }) => config.mapCacheMb);

  // The order of the questions matters: without a cache the size means nothing, and without a size
  // the limit has nothing to add. With 3,145,728 bytes and a limit of 300 the group shows '3.0 MB
  // cached' and then the line about growing up to 300 MB.
  function told(): string {
    if (!isTileCacheAvailable()) {
      return t(cacheLiesOn === 'phone' ? 'mapCache.onThisPhone.noModule' : 'mapCache.inThisBrowser.unknown');
    }
    // The line keeps its height while it waits.
    if (bytes === undefined) return ' ';
    if (bytes === null) return t('mapCache.onThisPhone.nothingYet');
    return megabytes === 0
      ? t('mapCache.cached.off')
      : t('mapCache.cached.grows', { limit: mapCacheLabel(megabytes, t) });
  }

  return (
    <SettingsGroup title={t(PLACES[cacheLiesOn])}>
      <GroupBody>
        {typeof bytes === 'number' && (
          <Text style={type.bodyStrong}>{t('mapCache.cached', { size: formatBytes(bytes) })}</Text>
        )}
        <Text style={type.caption}>{told()}</Text>
      </GroupBody>
    </SettingsGroup>
  );
}

/** Erases at the second press. */
function Clear({ onCleared }: { readonly onCleared: () => Promise<void> }) {
  const styles = useStyles();
  const t = useT();
  // Goes from resting to armed at the first press, to clearing at the second and back to resting
  // at the end. Cancelling leads from armed to resting.
  const [state, setState] = useState<'resting' | 'armed' | 'clearing'>('resting');

  async function clear() {
    setState('clearing');
    try {
      await clearMapCache();
      // Waiting for the new measurement keeps the button busy until the size on the screen is the
      // one after erasing.
      await onCleared();
    } finally {
      // Runs after a failure too, or the button would stay busy. The failure itself still travels
      // on to detached.
      setState('resting');
    }
  }

  return (
    <SettingsGroup>
      <GroupBody>
        <WideButton
          tone="danger"
          label={t(state === 'armed' ? 'mapCache.clear.confirm' : 'mapCache.clear')}
          busy={state === 'clearing'}
          disabled={!isTileCacheAvailable()}
          onPress={() => (state === 'armed' ? detached('mapCache.clear', clear()) : setState('armed'))}
        />
        {state === 'armed' && (
          <Touchable role="button" onPress={() => setState('resting')} style={styles.cancel}>
            <Text style={styles.cancelText}>{t('mapCache.clear.cancel')}</Text>
          </Touchable>
        )}
      </GroupBody>
    </SettingsGroup>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  cancel: { alignSelf: 'center', minHeight: 32, justifyContent: 'center', paddingHorizontal: 12 },
  cancelText: { ...type.secondary, color: colors.brand700 },
}));
