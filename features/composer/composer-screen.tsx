/*
 * Lists the saved packets and, below them, the kinds of payload a new packet can start from. The
 * same list is drawn either as a full screen, where rows push a page, or as a pane beside the open
 * packet, where the caller supplies the way rows open and the id to mark. Packets and the state of
 * their repeats come from the engine. The function that opens rows is handed down to both groups,
 * so neither has to know which layout it is in.
 */
import { type Href, useGlobalSearchParams, usePathname } from 'expo-router';
import { ScrollView, Text } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackComposer } from '../../foundation/reports/analytics';
import {
  GroupBody,
  makeStyles,
  NavRow,
  NothingSelected,
  pushRow,
  routeParam,
  SettingsGroup,
  SettingsPage,
  useClock,
  useNow,
  useRowOpener,
  useShared,
  useSplitLayout,
  useTheme,
} from '../../ui';
import { NEW_PACKET, packetHref } from './pages';
import { PAYLOAD_TYPES, type PayloadType, TEMPLATE_DETAIL, TEMPLATE_LABEL } from './payload-form';
import { repeatLine } from './repeat-texts';
import { useComposerRepeat } from './use-composer-repeat';

/** The packets that are kept, and the kinds that a new one may be. */
export function PacketComposerScreen() {
  return useSplitLayout() ? <NothingSelected section="composer" /> : <ComposerList />;
}

/** The same beside the open packet. */
export function ComposerListPane() {
  const { id } = useGlobalSearchParams();
  // Routes of other sections carry an id too, so it counts only under this path. With /packet/7
  // open the id is 7, yet nothing is marked here.
  const open = usePathname().startsWith('/packet-composer/') ? routeParam(id) : '';
  // A packet that is still new has no row in the saved list, so the pane marks none.
  return <ComposerList pane selectedPacket={open === NEW_PACKET ? '' : open} openRow={useRowOpener('composer')} />;
}

type OpenRow = (href: Href) => void;

interface ComposerListProps {
  readonly pane?: boolean;
  readonly selectedPacket?: string;
  readonly openRow?: OpenRow;
}

function ComposerList({ pane = false, selectedPacket = '', openRow = pushRow }: ComposerListProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // With nothing saved the templates move to the top and the hint follows them.
  const isEmpty = useEngineValue(({ config }) => config.savedPackets.length === 0);
  return (
    <SettingsPage title={t('composer.title')} back={!pane}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <Text style={[type.secondary, styles.intro]}>{t('composer.intro')}</Text>
        {!isEmpty && <SavedPackets selected={selectedPacket} openRow={openRow} />}
        <Templates openRow={openRow} />
        {isEmpty && (
          <SettingsGroup>
            <GroupBody>
              <Text style={type.caption}>{t('composer.saved.empty')}</Text>
            </GroupBody>
          </SettingsGroup>
        )}
      </ScrollView>
    </SettingsPage>
  );
}

function SavedPackets({ selected, openRow }: { readonly selected: string; readonly openRow: OpenRow }) {
  const t = useT();
  const { clock } = useClock();
  const packets = useEngineValue(({ config }) => config.savedPackets);
  const repeats = useEngineValue((engine) => engine.packetRepeats);
  // The time matters only to the lines of repeating packets, so the hook is told whether there is
  // one.
  const now = useNow(packets.some(({ repeat }) => repeat));
  // The callback gets a packet whose repeat can't be switched on as it stands, for example one
  // with an empty payload. Its page opens so that it can be mended.
  const switchRepeat = useComposerRepeat(({ id }) => openRow(packetHref(id)));
  return (
    <SettingsGroup title={t('composer.section.saved')}>
      {packets.map((packet) => {
        const { id, name, repeat } = packet;
        // Undefined while the engine holds no entry for this packet. An error draws attention only
        // while the repeat is on, so one left from earlier doesn't mark a packet that is switched
        // off.
        const status = repeats.get(id);
        return (
          <NavRow
            key={id}
            title={name.trim() || t('composer.saved.unnamed')}
            status={repeatLine(packet, status, now, t, clock)}
            attention={repeat && Boolean(status?.error)}
            selected={id === selected}
            toggle={{ value: repeat, onChange: (on) => switchRepeat(packet, on) }}
            onPress={() => openRow(packetHref(id))}
          />
        );
      })}
    </SettingsGroup>
  );
}

function Templates({ openRow }: { readonly openRow: OpenRow }) {
  const t = useT();

  // Nothing is stored here: the template travels as a parameter of the new packet's page.
  function start(template: PayloadType) {
    trackComposer('template', template);
    openRow(packetHref(NEW_PACKET, { template }));
  }

  return (
    <SettingsGroup
      title={t('composer.section.new')}
      info={{ text: t('composer.section.new.info'), docs: 'packet-composer', placement: 'composer.new' }}
    >
      {PAYLOAD_TYPES.map((template) => (
        <NavRow
          key={template}
          title={t(TEMPLATE_LABEL[template])}
          status={t(TEMPLATE_DETAIL[template])}
          statusLines={2}
          onPress={() => start(template)}
        />
      ))}
    </SettingsGroup>
  );
}

const useStyles = makeStyles(() => ({ intro: { marginHorizontal: 20, marginBottom: 14 } }));
