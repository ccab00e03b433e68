import { type ReactNode, useRef, useState } from 'react';
import { type LayoutChangeEvent, Pressable, ScrollView, Text, useWindowDimensions, type View } from 'react-native';
import { type EdgeInsets, useSafeAreaInsets } from 'react-native-safe-area-context';
import { DOCS_BASE_URL } from '../../foundation/build-settings';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackInfoDocsFollowed, trackInfoOpened } from '../../foundation/reports/analytics';
import { Overlay } from '../../native/overlay';
import { IconInfo } from '../icons';
import { useMotion } from '../motion';
import { makeStyles, radius, useTheme } from '../theme';
import { Touchable } from '../touchable';
import { appVersion, docsUrl } from './docs-url';
import { ExternalLabel } from './external-label';
import { openExternal } from './external-links';

const EDGE = 16;
const GAP = 6;
const WIDEST = 320;

interface InfoTipProps {
  /** The name of the icon and of the tip for screen readers. */
  readonly label: string;
  /** A plain text, or any content. */
  readonly children: ReactNode;
  readonly size?: number;
  /** Where the tip stands, for usage statistics. */
  readonly placement?: string;
  /** A page of the documentation that tells more, optionally with "#" and an anchor. */
  readonly docs?: string;
}

interface Anchor {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** A small "i" that explains what it stands beside. */
export function InfoTip({ label, children, size = 16, placement, docs }: InfoTipProps) {
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();
  const motion = useMotion();
  const window = useWindowDimensions();
  const insets = useSafeAreaInsets();
  const icon = useRef<View>(null);
  const [anchor, setAnchor] = useState<Anchor | null>(null);
  const [open, setOpen] = useState(false);
  // Only a laid-out tip knows whether it fits below the icon; until then it is transparent.
  const [height, setHeight] = useState(0);
  const [opening, setOpening] = useState(0);

  function show() {
    if (placement) trackInfoOpened(placement);
    icon.current?.measureInWindow((x, y, width, height) => {
      setHeight(0);
      setOpening((count) => count + 1);
      setAnchor({ x, y, width, height });
      setOpen(true);
    });
  }

  function follow(page: string) {
    const name = placement ?? page;
    trackInfoDocsFollowed(name);
    setOpen(false);
    void openExternal(docsUrl(page, name, appVersion()));
  }

  const tallest = window.height - insets.top - insets.bottom - 2 * EDGE;
  const place = anchor && tipPlace(anchor, height, window, insets);
  return (
    <>
      <Touchable
        ref={icon}
        role="button"
        aria-label={label}
        // The field or switch beside it mostly has the same name.
        accessibilityHint={t('common.learnMore')}
        aria-expanded={open}
        hitSlop={12}
        onPress={show}
      >
        <IconInfo size={size} color={colors.neutral500} />
      </Touchable>
      <Overlay
        visible={open}
        transition={motion ? 'fade' : 'none'}
        label={label}
        onRequestClose={() => setOpen(false)}
        backdrop={
          <Pressable
            role="button"
            aria-label={label}
            tabIndex={-1}
            onPress={() => setOpen(false)}
            style={styles.window}
          />
        }
      >
        <Pressable
          // A tip that is opened again while it still fades is laid out anew, or it would never be told its height.
          key={opening}
          role="alert"
          aria-live="polite"
          accessible={false}
          tabIndex={-1}
          onPress={() => setOpen(false)}
          onLayout={(event: LayoutChangeEvent) => setHeight(event.nativeEvent.layout.height)}
          style={[styles.tip, place, { maxHeight: tallest }, height === 0 && styles.unplaced]}
        >
          <ScrollView style={styles.words}>
            {typeof children === 'string' ? <Text style={type.caption}>{children}</Text> : children}
          </ScrollView>
          {docs && DOCS_BASE_URL ? (
            <Touchable
              role="link"
              hitSlop={8}
              onPress={() => follow(docs)}
              style={({ pressed }) => [styles.link, pressed && styles.pressed]}
            >
              <ExternalLabel text={t('common.learnMore')} />
            </Touchable>
          ) : null}
        </Pressable>
      </Overlay>
    </>
  );
}

/** Below the icon where the tip fits, else above it, but never higher than the screen begins. */
export function tipPlace(
  anchor: Anchor,
  height: number,
  window: { readonly width: number; readonly height: number },
  insets: Pick<EdgeInsets, 'top' | 'bottom'>,
): { left: number; top: number; width: number } {
  const width = Math.min(WIDEST, window.width - 2 * EDGE);
  const left = Math.max(EDGE, Math.min(anchor.x, window.width - EDGE - width));
  const below = anchor.y + anchor.height + GAP;
  const fits = below + height <= window.height - insets.bottom - EDGE;
  return { left, top: fits ? below : Math.max(insets.top + EDGE, anchor.y - GAP - height), width };
}

const useStyles = makeStyles(({ colors, shadowMd }) => ({
  window: { flex: 1, ...({ cursor: 'default' } as object) },
  tip: {
    position: 'absolute',
    padding: 12,
    borderRadius: radius.control,
    backgroundColor: colors.surfaceRaised,
    borderWidth: 1,
    borderColor: colors.divider,
    ...({ cursor: 'default' } as object),
    ...shadowMd,
  },
  words: { flexGrow: 0 },
  unplaced: { opacity: 0 },
  link: { marginTop: 8, alignSelf: 'flex-start' },
  pressed: { opacity: 0.6 },
}));
