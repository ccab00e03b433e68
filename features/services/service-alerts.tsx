/*
 * Shows the present notices about one service, each in a box with its own colours, an optional
 * icon, a text and a button that closes it. useServiceAlerts supplies the list and closeAlert is
 * handed the alert to close, so the components here keep no state of their own. The text is cut
 * into segments: those without a url are drawn as they are, the others become links, whose final
 * address is built from the alert and the app's version when they are pressed.
 */
import { type StyleProp, Text, View, type ViewStyle } from 'react-native';
import Svg, { Path } from 'react-native-svg';
import { useT } from '../../foundation/locale/i18n-provider';
import { alertColor, alertIconPath, alertLinkUrl, alertSegments } from '../../foundation/remote/alert-look';
import { alertText, closeAlert, type ServiceAlert, useServiceAlerts } from '../../foundation/remote/service-alerts';
import { look } from '../../native/look';
import { appVersion, IconX, makeStyles, openForum, radius, type Theme, Touchable, useTheme } from '../../ui';

interface ServiceAlertsProps {
  /** The id of a service. */
  readonly service: string;
  readonly style?: StyleProp<ViewStyle>;
}

/** What the makers have to say about a service at present. */
export function ServiceAlerts({ service, style }: ServiceAlertsProps) {
  const styles = useStyles();
  const alerts = useServiceAlerts(service);
  // Without alerts not even the outer view is drawn, so a margin in the caller's style leaves no
  // gap.
  if (alerts.length === 0) return null;
  return (
    <View style={[styles.alerts, style]}>
      {alerts.map((alert) => (
        <AlertBox key={alert.id} alert={alert} />
      ))}
    </View>
  );
}

export function AlertBox({ alert }: { readonly alert: ServiceAlert }) {
  const styles = useStyles();
  const theme = useTheme();
  const t = useT();
  // Both are names within the theme, not colours; themeColor looks them up, so the same alert
  // follows whichever theme is in use.
  const { fill, accent } = alertColor(alert.color);
  const accentColor = themeColor(theme, accent);
  // Path data for a 24 by 24 grid, drawn as a stroke without a fill. An empty string leaves the
  // icon out.
  const icon = alertIconPath(alert.icon);
  return (
    <View role="alert" style={[styles.box, { backgroundColor: themeColor(theme, fill) }, look.bar(accentColor, 3)]}>
      {icon !== '' && (
        <Svg width={18} height={18} viewBox="0 0 24 24" fill="none" aria-hidden>
          <Path d={icon} stroke={accentColor} strokeWidth={2} strokeLinecap="round" strokeLinejoin="round" />
        </Svg>
      )}
      <Text style={styles.text}>
        {alertSegments(alertText(alert, t.language)).map(({ text, url }, index) =>
          url === null ? (
            text
          ) : (
            <Text
              // biome-ignore lint/suspicious/noArrayIndexKey: a text is cut anew as a whole
              key={index}
              role="link"
              style={styles.link}
              onPress={() => void openForum(alertLinkUrl(url, alert, appVersion() ?? 'unknown'))}
            >
              {text}
            </Text>
          ),
        )}
      </Text>
      <Touchable role="button" aria-label={t('common.dismissNotice')} hitSlop={10} onPress={() => closeAlert(alert)}>
        <IconX size={14} />
      </Touchable>
    </View>
  );
}

/** A colour by its group and name in the theme, as in "colors.brand200". */
function themeColor({ colors, stateColors }: Theme, name: string): string {
  const [group = '', color = ''] = name.split('.');
  const groups: Readonly<Record<string, Readonly<Record<string, string>>>> = { colors, stateColors };
  // A group or colour that the theme lacks ends at brand500, so there is always something to draw
  // with. "brand200" without its group is taken for a group, finds none and ends there too.
  return groups[group]?.[color] ?? colors.brand500;
}

const useStyles = makeStyles(({ type }) => ({
  alerts: { gap: 8 },
  box: { flexDirection: 'row', gap: 10, padding: 12, borderRadius: radius.control },
  text: { ...type.body, flex: 1 },
  link: { textDecorationLine: 'underline' },
}));
