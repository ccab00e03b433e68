/*
 * Brings the sources of updates together into at most one card over the current screen. useOffer
 * gathers what is ready and lets updateCard choose; Card then applies that offer through the
 * station's service or is put away. What was put away is remembered by key in UpdateCard, above
 * the card itself, so it outlasts the card. While an update is being applied both buttons are off,
 * and they come back only if it fails.
 */
import { usePathname } from 'expo-router';
import { useState } from 'react';
import { ActivityIndicator, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useEngineValue } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { isDesktop } from '../../foundation/desktop';
import { useT } from '../../foundation/locale/i18n-provider';
import { noteApp } from '../../foundation/logs/app-log';
import { trackEvent, trackFailure } from '../../foundation/reports/analytics';
import { AppearingView } from '../../native/appearing-view';
import { fonts, IconDownload, IconX, makeStyles, radius, Touchable, useMotion, useTheme } from '../../ui';
import { autoRestartUpdatesAllowed } from './auto-restart-switch';
import { reloadPage } from './page-updates';
import { applyUpdate, cardReloads, type UpdateOffer, updateCard } from './update-offer';
import { useDesktopBundle, useDesktopUpdate, useLiveLinks, useScriptUpdate, useWebUpdate } from './use-updates';

const APPEARS_MS = 220;
const RISE = 8;
/**
 * Added to the top inset, so the card clears the status bar and what lies below it: an inset of 44
 * puts it at 104.
 */
const BELOW_EDGE = 60;

/** Offers over every screen whatever newer version is ready. Mounted once. */
export function UpdateCard() {
  // One key, held in memory: putting away another offer forgets the first, and a new start offers
  // both again.
  const [dismissed, setDismissed] = useState<string | null>(null);
  const offer = useOffer(dismissed);
  // The key gives each offer a fresh Card, so an "applying" state can't carry over from one offer
  // to the next.
  return offer && <Card key={offer.key} offer={offer} onPutAway={() => setDismissed(offer.key)} />;
}

function useOffer(dismissed: string | null): UpdateOffer | null {
  const onboarding = usePathname().startsWith('/onboarding');
  // Keeps the card back until the engine is ready, its migration is over and onboarding is
  // completed. The path is checked as well, for onboarding screens opened after that.
  const isUp = useEngineValue(({ ready, migrating, config }) => ready && !migrating && config.onboardingCompleted);
  const app = useDesktopUpdate();
  const bundle = useDesktopBundle();
  const web = useWebUpdate();
  const scripts = useScriptUpdate();
  // The offer is chosen before it is compared with the dismissed key, so putting away a desktop
  // version doesn't bring up a bundle waiting behind it. A bundle is told apart by origin and
  // notes: a built-in one without notes gets the key `bundle-built-in:`, and new notes make it a
  // new offer.
  return updateCard({
    settling: onboarding || !isUp,
    desktopVersion: app?.stage === 'ready' ? app.version : null,
    bundle: bundle?.stage === 'ready' ? `${bundle.builtIn ? 'built-in' : 'published'}:${bundle.notes ?? ''}` : null,
    web: web.stage === 'ready' ? web.found : null,
    otaWaiting: scripts.isWaiting,
    otaId: scripts.downloadedId,
    otaAllowed: autoRestartUpdatesAllowed(),
    dismissed,
  });
}

interface CardProps {
  readonly offer: UpdateOffer;
  readonly onPutAway: () => void;
}

function Card({ offer, onPutAway }: CardProps) {
  const { kind, key, version } = offer;
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();
  const { top } = useSafeAreaInsets();
  const { updates } = useStation();
  const motion = useMotion();
  const cost = useCost(kind);
  const [applying, setApplying] = useState(false);
  // Only a desktop offer carries a version; the others get the general title.
  const title = version === null ? t('updateCard.title') : t('about.desktopUpdate.ready', { version });

  // Success leaves `applying` set, because the program or page is expected to go away. On failure
  // it is cleared so that the user can try again or put the card away. The error goes no further
  // than the log and the failure report, which is why the caller may drop the promise.
  async function update() {
    setApplying(true);
    trackEvent('update', 'card-apply', kind);
    noteApp('app', `update card: Update now pressed (${key})`);
    try {
      await applyUpdate(offer, updates, reloadPage);
    } catch {
      trackFailure('update', `card-${kind}`);
      noteApp('app', `update card: applying ${key} failed; it applies at the next start`);
      setApplying(false);
    }
  }

  // Reports first and then tells the parent, whose new state takes this card off the screen.
  function putAway() {
    trackEvent('update', 'card-dismissed', kind);
    noteApp('app', `update card: put away (${key})`);
    onPutAway();
  }

  // The outer view spans the width of the screen, and `box-none` lets touches beside the card
  // reach what is under it. Without motion the duration is 0, and the card is simply there.
  return (
    <View pointerEvents="box-none" style={[styles.place, { top: top + BELOW_EDGE }]}>
      <AppearingView durationMs={motion ? APPEARS_MS : 0} rise={RISE} style={styles.width}>
        <View role="alert" aria-live="polite" style={styles.card}>
          <View style={styles.top}>
            <View style={styles.badge}>
              <IconDownload color={colors.brand700} />
            </View>
            <View style={styles.words}>
              <Text style={type.bodyStrong}>{title}</Text>
              <Text style={type.caption}>{cost}</Text>
            </View>
            <Touchable
              role="button"
              aria-label={t('common.notNow')}
              scaleTo={0.9}
              hitSlop={10}
              disabled={applying}
              onPress={putAway}
            >
              <IconX size={14} color={colors.neutral600} />
            </Touchable>
          </View>
          <Touchable
            role="button"
            aria-label={t('updateCard.update')}
            aria-busy={applying}
            disabled={applying}
            onPress={() => void update()}
            style={styles.button}
          >
            {applying ? (
              <ActivityIndicator size="small" color={colors.onBrand} />
            ) : (
              <Text numberOfLines={1} style={styles.buttonText}>
                {t('updateCard.update')}
              </Text>
            )}
          </Touchable>
        </View>
      </AppearingView>
    </View>
  );
}

/** What applying it costs. Only a page that is the station itself takes the links with it. */
function useCost(kind: UpdateOffer['kind']): string {
  const t = useT();
  const live = useLiveLinks();
  const reloads = cardReloads(kind);
  // On the desktop a page reload leaves the links alone, so none are counted; a restart ends them
  // anywhere. With two live links, a web update in a browser reads `updateCard.reloadLinks` with
  // 2, the same on the desktop reads `updateCard.reload`, and a bundle reads
  // `updateCard.restartLinks` with 2.
  const count = reloads && isDesktop() ? 0 : live;
  const words = reloads ? 'updateCard.reload' : 'updateCard.restart';
  return count === 0 ? t(words) : t(`${words}Links`, { count });
}

/**
 * The place is absolute with a zIndex so that it lies over the screens without moving them, and
 * the card stops growing at 420 on wide windows.
 */
const useStyles = makeStyles(({ colors, shadowLg }) => ({
  place: { position: 'absolute', left: 16, right: 16, zIndex: 30, alignItems: 'center' },
  width: { width: '100%', maxWidth: 420 },
  card: {
    gap: 12,
    padding: 14,
    borderRadius: radius.card,
    borderWidth: 1,
    borderColor: colors.divider,
    backgroundColor: colors.surfaceRaised,
    ...shadowLg,
  },
  top: { flexDirection: 'row', gap: 12 },
  badge: {
    width: 36,
    height: 36,
    borderRadius: radius.pill,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.brand100,
  },
  words: { flex: 1, gap: 2 },
  button: {
    alignSelf: 'flex-end',
    alignItems: 'center',
    justifyContent: 'center',
    minWidth: 120,
    minHeight: 40,
    paddingHorizontal: 18,
    borderRadius: radius.control,
    backgroundColor: colors.brand500,
  },
  buttonText: { fontFamily: fonts.heading, fontSize: 13, color: colors.onBrand },
}));
