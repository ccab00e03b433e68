/*
 * Lists web pages about amateur radio on the space station as rows that open outside the app. The
 * rows come from one constant table: its message keys are translated while drawing, and a press
 * first reports the site's id and then opens its address with the referral added.
 */
import { Text } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackEvent } from '../../foundation/reports/analytics';
import type { MessageKey } from '../../i18n/catalog';
import {
  ExternalLabel,
  GroupBody,
  makeStyles,
  openExternal,
  SectionHeading,
  SettingsGroup,
  Touchable,
  useTheme,
} from '../../ui';
import { withReferral } from '../support/external-lookups';

/**
 * To add a site, add an entry to the table below. The id is also the React key of its row, so no
 * two may be the same.
 */
interface IssSite {
  /** Its name in the usage statistics. */
  readonly id: string;
  readonly url: string;
  readonly label: MessageKey;
  readonly detail?: MessageKey;
}

/**
 * The rows appear in this order.
 */
const SITES: readonly IssSite[] = [
  {
    id: 'spaceaprs',
    url: 'http://www.ariss.net/',
    label: 'iss.links.spaceaprs',
    detail: 'iss.links.spaceaprs.detail',
  },
  { id: 'site', url: 'https://www.ariss.org/', label: 'iss.links.site' },
  { id: 'status', url: 'https://www.ariss.org/current-status-of-iss-stations.html', label: 'iss.links.status' },
];

/** What the web tells about amateur radio on the space station. */
export function IssLinks() {
  const t = useT();
  return (
    <>
      <SectionHeading label={t('iss.links.heading')} />
      <SettingsGroup>
        <GroupBody>
          {SITES.map(({ id, url, label, detail }) => (
            <LinkRow
              key={id}
              label={t(label)}
              detail={detail && t(detail)}
              onPress={() => {
                // The statistics get the short id and not the address, so a changed address
                // doesn't split the counts.
                trackEvent('iss', 'link', id);
                void openExternal(withReferral(url));
              }}
            />
          ))}
        </GroupBody>
      </SettingsGroup>
    </>
  );
}

interface LinkRowProps {
  readonly label: string;
  readonly detail?: string;
  readonly onPress: () => void;
}

/**
 * A screen reader gets label and detail as one text with a full stop between them, or the label
 * alone where there is no detail.
 */
function LinkRow({ label, detail, onPress }: LinkRowProps) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <Touchable
      role="link"
      aria-label={detail ? `${label}. ${detail}` : label}
      hitSlop={8}
      onPress={onPress}
      style={styles.link}
    >
      <ExternalLabel text={label} />
      {detail && <Text style={type.caption}>{detail}</Text>}
    </Touchable>
  );
}

/**
 * With flex-start the row is only as wide as its text, so a press on the empty space to the right
 * opens nothing.
 */
const useStyles = makeStyles(() => ({ link: { alignSelf: 'flex-start', gap: 2, paddingVertical: 3 } }));
