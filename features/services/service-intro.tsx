/*
 * Shows what a service is and how to reach it, and links to its commands and its conversation.
 * Both exported components take a manifest and keep no state of their own. The intro goes from the
 * description to the address that messages go to, and leaves it to the reach note to decide
 * whether a warning is due. The links read the unread count of the service's thread and pass it to
 * a private row component, which draws the badge.
 */
import { useRouter } from 'expo-router';
import { type StyleProp, Text, View, type ViewStyle } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import {
  Group,
  IconChevron,
  InfoTip,
  makeStyles,
  openExternal,
  radius,
  Touchable,
  UnreadBadge,
  useTheme,
} from '../../ui';
import { withReferral } from '../support/external-lookups';
import type { ServiceManifest } from './manifest';
import { isWebsiteUrl } from './manifest-issues';
import { ServiceAlerts } from './service-alerts';
import { ServiceReachNote } from './service-reach';
import { useUnread } from './service-row';

interface ServiceIntroProps {
  readonly manifest: ServiceManifest;
  /** The notes wait behind a small "i", where the screen has more important things to show. */
  readonly notesInTip?: boolean;
  /**
   * Wins over `notesInTip`: with both set, the notes appear neither in the tip nor as text.
   */
  readonly hideNotes?: boolean;
  /**
   * For a screen that places the alerts itself, as the service screen does above its scrolling
   * part; without this they would stand there twice.
   */
  readonly hideAlerts?: boolean;
  /** Where messages go, when it isn't the service's callsign. */
  readonly address?: string | null;
}

/** What a service is, and whether it can be reached now. */
export function ServiceIntro(props: ServiceIntroProps) {
  // A null or absent `address` gives way to the callsign below. An empty string would not, because
  // `??` replaces only null and undefined.
  const { manifest, notesInTip = false, hideNotes = false, hideAlerts = false, address } = props;
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { id, name, callsign, description, website, status } = manifest;
  // Notes that are hidden, absent or empty are falsy in both tests below. Those tests differ in
  // `notesInTip`, so the notes are drawn once at most.
  const notes = hideNotes ? undefined : manifest.notes;
  return (
    <View style={styles.intro}>
      {!hideAlerts && <ServiceAlerts service={id} />}
      {website !== undefined && isWebsiteUrl(website) && (
        <Touchable
          role="link"
          hitSlop={8}
          style={styles.website}
          onPress={() => void openExternal(withReferral(website))}
        >
          <Text style={styles.link}>{shortHost(website)} ↗</Text>
        </Touchable>
      )}
      <View style={styles.description}>
        <Text style={[type.body, styles.shrinks]}>{description}</Text>
        {notes && notesInTip ? (
          <InfoTip label={name} placement={`service-${id}`}>
            {notes}
          </InfoTip>
        ) : null}
      </View>
      {notes && !notesInTip ? <Text style={type.secondary}>{notes}</Text> : null}
      <Text style={type.caption}>{t('serviceIntro.messagesGoTo', { callsign: address ?? callsign })}</Text>
      <ServiceReachNote serviceName={name} />
      {status === 'unverified' && (
        <View style={styles.note}>
          <Text style={type.secondary}>{t('serviceIntro.unverifiedNote')}</Text>
        </View>
      )}
    </View>
  );
}

/** An address as people say it. */
export function shortHost(address: string): string {
  // Takes off the scheme in capitals or small letters, then one slash at the end. A path stays, so
  // a host followed by `/help/` is shown as the host followed by `/help`.
  return address.replace(/^https?:\/\//i, '').replace(/\/$/, '');
}

interface ServiceLinksProps {
  readonly manifest: ServiceManifest;
  /**
   * Comes after the component's own margins in the style array, so the caller's values win.
   */
  readonly style?: StyleProp<ViewStyle>;
}

/** From the screen of a service to its forms and its conversation. */
export function ServiceLinks({ manifest: { id, callsign }, style }: ServiceLinksProps) {
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  // Counted in the thread `service:<callsign>`, the same one that the second link opens, so the
  // badge and the place it leads to belong together.
  const unread = useUnread(callsign);
  return (
    <Group style={[styles.links, style]}>
      <LinkRow
        title={t('serviceIntro.allCommands')}
        detail={t('serviceIntro.allCommandsDetail')}
        onPress={() => router.push({ pathname: '/service/[id]', params: { id } })}
      />
      <LinkRow
        title={t('serviceIntro.messageHistory')}
        detail={t('serviceIntro.messageHistoryDetail', { callsign })}
        unread={unread}
        onPress={() => router.push({ pathname: '/thread/[id]', params: { id: `service:${callsign}` } })}
      />
    </Group>
  );
}

interface LinkRowProps {
  readonly title: string;
  readonly detail: string;
  /**
   * Left out, it counts as 0, and the row has no badge.
   */
  readonly unread?: number;
  readonly onPress: () => void;
}

function LinkRow({ title, detail, unread = 0, onPress }: LinkRowProps) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <Touchable role="button" scaleTo={1} onPress={onPress} style={styles.row}>
      <View style={styles.rowTexts}>
        <Text style={type.bodyStrong}>{title}</Text>
        <Text style={type.caption}>{detail}</Text>
      </View>
      {unread > 0 && <UnreadBadge count={unread} />}
      <IconChevron />
    </Touchable>
  );
}

/**
 * `overflowWrap` is a web style that React Native's types don't know, hence the cast to `object`.
 * In a link row the texts have `flex: 1` with `minWidth: 0`, so a long detail wraps and doesn't
 * push the badge and the chevron out.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  intro: { gap: 8 },
  website: { alignSelf: 'flex-start', maxWidth: '100%' },
  link: { ...type.bodyStrong, color: colors.brand700, overflowWrap: 'anywhere' } as object,
  description: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  shrinks: { flexShrink: 1 },
  note: { padding: 12, borderRadius: radius.control, backgroundColor: colors.brand100 },
  links: { marginHorizontal: 14, marginTop: 18, marginBottom: 6 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingVertical: 12 },
  rowTexts: { flex: 1, minWidth: 0, gap: 2 },
}));
