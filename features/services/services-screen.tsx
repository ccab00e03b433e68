/*
 * Shows the searchable directory, either as a whole screen or as a pane beside the open service.
 * Both uses share one list component, which takes what is open and how to open a row as optional
 * props. On each render it reads the services, favourites and Winlink address, has `listServices`
 * turn them into sections and draws a row for each entry. The pane works out the open entry from
 * the current path, so the selection follows navigation and isn't stored.
 */
import { type Href, useGlobalSearchParams, usePathname, useRouter } from 'expo-router';
import { useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import {
  ForumLink,
  Group,
  makeStyles,
  NavRow,
  NothingSelected,
  pushRow,
  routeParam,
  SearchBox,
  SectionHeading,
  SHORT_HEADER,
  space,
  TabTitle,
  useRowOpener,
  useShared,
  useShortWindow,
  useSplitLayout,
} from '../../ui';
import { isWithin } from '../../ui/navigation/sections';
import { BOT_SCREEN_ROWS, isOpen, listServices, NOTHING_OPEN, type OpenService } from './service-list';
import { ServiceRow } from './service-row';
import { useServices } from './use-services';
import { winlinkAddress } from './winlink-address';

/** The directory of services: programs on the air that answer to messages. */
export function ServicesScreen() {
  // In a split layout the list stands in the pane, so this place shows only that nothing is
  // selected; drawing the list here too would double it.
  return useSplitLayout() ? <NothingSelected section="services" /> : <ServiceList />;
}

/** The same beside the open service. */
export function ServiceListPane() {
  // The pane stands outside the route of the open service, so it needs the global parameters; the
  // local ones would be those of its own route.
  const open = openService(usePathname(), useGlobalSearchParams());
  return <ServiceList open={open} openRow={useRowOpener('services')} />;
}

/**
 * Turns the path into the three things that `isOpen` compares. The parameters count only under
 * their own path, since other pages may have an `id` too. An empty parameter becomes null, so it
 * can't pass for a real id. The group is put in capitals, so a link in small letters still finds
 * its net, provided that the table of nets holds capitals.
 */
function openService(path: string, params: Readonly<Record<string, unknown>>): OpenService {
  return {
    route: BOT_SCREEN_ROWS.find(({ route }) => isWithin(route, path))?.route ?? null,
    service: (isWithin('/service', path) && routeParam(params.id)) || null,
    net: (isWithin('/net', path) && routeParam(params.group).toUpperCase()) || null,
  };
}

interface ServiceListProps {
  /**
   * Left out where the list fills the screen; then no row is selected.
   */
  readonly open?: OpenService;
  readonly openRow?: (href: Href) => void;
}

function ServiceList({ open = NOTHING_OPEN, openRow = pushRow }: ServiceListProps) {
  const styles = useStyles();
  const shared = useShared();
  const t = useT();
  const router = useRouter();
  const insets = useSafeAreaInsets();
  const short = useShortWindow();
  const services = useServices();
  // Holds entry ids, which are service ids or prefixed screen names, so a row's star can be looked
  // up by `entry.id` directly.
  const favorites = useEngineValue(({ config }) => config.serviceFavorites);
  // Worked out as on the service screen, so the pill in the list and the subtitle there show the
  // same address.
  const winlink = useEngineValue((engine) => winlinkAddress(engine.registry, engine.config.winlinkAddress));
  const [query, setQuery] = useState('');
  // Runs again with each letter typed, as `query` is state here. The text goes in untrimmed, and
  // the message for an empty result repeats it as typed.
  const sections = listServices({ query, services, favorites, winlinkAddress: winlink }, t);
  // The header stays put while the sections scroll. Handled taps persist, so the first tap on a
  // row opens it even with the keyboard up; by default that tap would only close the keyboard. The
  // link for adding or fixing services follows the sections even when none match, which is when it
  // may be wanted most.
  return (
    <View style={[styles.screen, { paddingTop: insets.top }]}>
      <View style={[styles.header, short && styles.shortHeader]}>
        <TabTitle title={t('services.screenTitle')} />
        <View style={short ? styles.besideTitle : styles.search}>
          <SearchBox value={query} onChange={setQuery} label={t('services.searchPlaceholder')} />
        </View>
      </View>
      <ScrollView style={shared.list} contentContainerStyle={styles.content} keyboardShouldPersistTaps="handled">
        {sections.map(({ key, heading, entries }) => (
          <View key={key}>
            {heading !== null && <SectionHeading label={heading} />}
            <Group style={styles.group} inset={14}>
              {entries.map((entry) => (
                <ServiceRow
                  key={entry.id}
                  entry={entry}
                  favorite={favorites.includes(entry.id)}
                  selected={isOpen(entry, open)}
                  openRow={openRow}
                />
              ))}
            </Group>
          </View>
        ))}
        {sections.length === 0 && <Text style={styles.empty}>{t('services.nothingMatches', { query })}</Text>}
        <View style={styles.manage}>
          <NavRow
            title={t('services.addOrFix')}
            status={t('services.manageDetail')}
            statusLines={2}
            onPress={() => router.push('/settings/services')}
          />
        </View>
        <ForumLink place="services" />
      </ScrollView>
    </View>
  );
}

/**
 * In a short window the header becomes a row, and `besideTitle` lets the search field share the
 * line with the title. The groups have no side padding of their own, so the rows run to their
 * edges.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  screen: { flex: 1, backgroundColor: colors.bg },
  header: { paddingHorizontal: 18, paddingTop: 12, paddingBottom: 12, gap: 10 },
  shortHeader: { ...SHORT_HEADER, flexDirection: 'row', alignItems: 'center' },
  search: { flexDirection: 'row', marginHorizontal: -4 },
  besideTitle: { flex: 2, flexDirection: 'row' },
  content: { paddingBottom: space[6] },
  group: { marginHorizontal: 14, paddingHorizontal: 0 },
  manage: { marginTop: 18 },
  empty: { ...type.body, color: colors.neutral700, paddingHorizontal: 24, paddingVertical: 20 },
}));
