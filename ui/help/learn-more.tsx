import { View } from 'react-native';
import { DOCS_BASE_URL } from '../../foundation/build-settings';
import { useT } from '../../foundation/locale/i18n-provider';
import { makeStyles } from '../theme';
import { Touchable } from '../touchable';
import { appVersion, docsUrl } from './docs-url';
import { ExternalLabel } from './external-label';
import { openExternal } from './external-links';

interface LearnMoreProps {
  /** A page of the documentation, optionally with "#" and an anchor. */
  readonly slug: string;
  readonly placement: string;
  /** Without the row around it. */
  readonly bare?: boolean;
  readonly onOpen?: () => void;
}

/** The row at the end of a settings page that leads to its chapter of the documentation. */
export function LearnMore({ slug, placement, bare = false, onOpen }: LearnMoreProps) {
  const styles = useStyles();
  const t = useT();
  if (!DOCS_BASE_URL) return null;
  const link = (
    <Touchable
      role="link"
      hitSlop={8}
      onPress={() => {
        onOpen?.();
        void openExternal(docsUrl(slug, placement, appVersion()));
      }}
      style={({ pressed }) => [styles.link, pressed && styles.pressed]}
    >
      <ExternalLabel text={t('common.learnMore')} />
    </Touchable>
  );
  return bare ? link : <View style={styles.row}>{link}</View>;
}

const useStyles = makeStyles(() => ({
  row: { paddingHorizontal: 16, paddingTop: 12, paddingBottom: 8 },
  link: { alignSelf: 'flex-start' },
  pressed: { opacity: 0.6 },
}));
