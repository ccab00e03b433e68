/*
 * Draws one row of the directory, whether the entry is a service or a screen. The entry is first
 * reduced to one common shape, so the layout has few cases to tell apart. Unread counts and the
 * user's own services are read from the engine's state. The star writes to the config, while its
 * filled state comes back from the parent through `favorite`. Navigation is handed to the caller's
 * `openRow`.
 */
import type { Href } from 'expo-router';
import { Text, View } from 'react-native';
import { useEngineValue, useThreadsValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { type Translate, useT } from '../../foundation/locale/i18n-provider';
import { serviceEvent, trackEvent } from '../../foundation/reports/analytics';
import { hapticSelect, IconChevron, IconStar, makeStyles, radius, Touchable, UnreadBadge, useTheme } from '../../ui';
import { ListRow } from '../threads/list-row';
import { SCREEN_FAVORITE_PREFIX, toggleServiceFavorite } from './favourites';
import { NET_SERVICE_GROUPS, type ServiceListEntry } from './service-list';
import { ServiceMark } from './service-mark';

interface ServiceRowProps {
  readonly entry: ServiceListEntry;
  /**
   * Comes from the saved favourites; the star has no state of its own and changes only when the
   * parent passes a new value.
   */
  readonly favorite: boolean;
  readonly selected: boolean;
  /**
   * Left to the caller, so that the same row can serve a list that fills the screen and one beside
   * an open service.
   */
  readonly openRow: (href: Href) => void;
}

/** One service of the directory, or a screen that the station has for it. */
export function ServiceRow({ entry, favorite, selected, openRow }: ServiceRowProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const isMine = useIsMine(entry.id);
  // Hooks can't be called by condition, so the entry is flattened first and `useUnread` then runs
  // for both kinds, with null where a screen counts nothing.
  const { name, pill, unreadOf, description, foot, href } = rowOf(entry, t);
  const unread = useUnread(unreadOf);
  return (
    <ListRow
      label={[name, description, foot].filter(Boolean).join(', ')}
      selected={selected}
      onPress={() => openRow(href)}
      end={
        <View style={styles.end}>
          <FavoriteStar id={entry.id} name={name} favorite={favorite} isMine={isMine} />
          <View pointerEvents="none">
            <IconChevron />
          </View>
        </View>
      }
    >
      <View style={styles.texts}>
        <View style={styles.first}>
          <Text style={[type.bodyStrong, styles.name]}>{name}</Text>
          <View style={styles.pill}>
            <Text style={styles.pillText}>{pill}</Text>
          </View>
          {unread > 0 && <UnreadBadge count={unread} />}
          {isMine && <ServiceMark label={t('services.yours')} />}
          {entry.kind === 'service' && entry.service.status === 'unverified' && (
            <ServiceMark label={t('services.unconfirmed')} />
          )}
        </View>
        <Text numberOfLines={entry.kind === 'service' ? 2 : undefined} style={type.secondary}>
          {description}
        </Text>
        {foot !== null && <Text style={type.caption}>{foot}</Text>}
      </View>
    </ListRow>
  );
}

/**
 * Brings both kinds of entry to the same fields. A screen has no foot line, and its route needs
 * the cast because the table declares it as a plain string.
 */
function rowOf(entry: ServiceListEntry, t: Translate) {
  if (entry.kind === 'screen') {
    const { title, pill, description, row } = entry;
    return { name: title, pill, unreadOf: row.unreadCallsign, description, foot: null, href: row.route as Href };
  }
  const { id, name, callsign, description, commands } = entry.service;
  // Set only for a net such as `aprsthursday`. Its row leads to the room of the group and says so
  // in the foot line, where other services show how many commands they have. Unread messages are
  // still counted by callsign.
  const group = NET_SERVICE_GROUPS.get(id);
  const href: Href = group
    ? { pathname: '/net/[group]', params: { group } }
    : { pathname: '/service/[id]', params: { id } };
  const foot = group ? t('services.openNet') : t('services.commandCount', { count: commands.length });
  return { name, pill: callsign, unreadOf: callsign, description, foot, href };
}

/** The operator has added the service, or changed it. */
function useIsMine(id: string): boolean {
  // The id of a screen's entry is that of its first service, so a user's version of `whois` marks
  // the WHO-IS row as theirs.
  return useEngineValue(({ userServices }) => userServices.some((service) => service.id === id));
}

export function useUnread(callsign: string | null): number {
  // The id must be put together as in the links that open the conversation, or the badge would
  // count another thread. A callsign without a thread yet has 0 unread.
  return useThreadsValue(({ threads }) => threads.find(({ id }) => id === `service:${callsign}`)?.unreadCount ?? 0);
}

interface FavoriteStarProps {
  readonly id: string;
  readonly name: string;
  readonly favorite: boolean;
  readonly isMine: boolean;
}

function FavoriteStar({ id, name, favorite, isMine }: FavoriteStarProps) {
  const { colors } = useTheme();
  const t = useT();
  const updateConfig = useEngineValue((engine) => engine.updateConfig);

  function toggle() {
    hapticSelect();
    // `favorite` is still the value before the tap, so true means that this tap removes the star.
    const action = favorite ? 'favorite_removed' : 'favorite_added';
    // A service that the user added or changed is reported as `OWN`, without its id. For others
    // the screen prefix is taken off before the lookup.
    trackEvent('services', action, isMine ? 'OWN' : serviceEvent(id.replace(SCREEN_FAVORITE_PREFIX, ''), action).name);
    // The new list is worked out from the favourites that `updateConfig` passes in, not from those
    // of the last render, so the row needn't know the whole list.
    const change = updateConfig(({ serviceFavorites }) => ({
      serviceFavorites: toggleServiceFavorite(serviceFavorites, id),
    }));
    // The press handler doesn't wait for the change; it is handed on under a name of its own.
    detached('services.favorite', change);
  }

  return (
    <Touchable
      role="switch"
      aria-checked={favorite}
      aria-label={t('services.favorite', { name })}
      hitSlop={10}
      scaleTo={0.9}
      onPress={toggle}
    >
      <IconStar size={20} filled={favorite} color={favorite ? colors.brand500 : colors.neutral500} />
    </Touchable>
  );
}

/**
 * The first line may wrap, and the name may shrink, so a long name with a pill, a badge and marks
 * still fits a narrow row.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  texts: { gap: 2 },
  first: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 7, rowGap: 2 },
  name: { flexShrink: 1 },
  pill: { borderRadius: radius.chip, paddingHorizontal: 6, paddingVertical: 1, backgroundColor: colors.surface },
  pillText: type.dataStrong,
  end: { flexDirection: 'row', alignItems: 'center', gap: 10 },
}));
