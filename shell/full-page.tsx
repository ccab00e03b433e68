/*
 * Supplies the views that fill a window in place of a screen, or on top of one: a cover, a centred
 * notice with its parts, a delayed loading view and a busy message. They hold no data of their
 * own; callers pass in texts and handlers, and the theme gives colours and type. `Covered` is the
 * one that keeps other content alive beneath it, and takes any of the others as its `notice`.
 */
import type { ReactNode } from 'react';
import { ActivityIndicator, ScrollView, StyleSheet, Text, View } from 'react-native';
import { SilentView } from '../native/silent-view';
import { fonts, makeStyles, radius, useTheme } from '../ui/theme';
import { Touchable } from '../ui/touchable';
import { useAfter } from '../ui/use-after';

/**
 * Milliseconds that a loading view stays blank before its spinner appears.
 */
const SPINNER_AFTER_MS = 400;

// What takes the whole window when there is no screen to show, or none that may be used.

interface CoveredProps {
  /**
   * Switches the cover and the silencing together, so content can't be hidden yet active, or shown
   * yet silent.
   */
  readonly covered: boolean;
  /** What the cover shows; without it, it is empty. */
  readonly notice?: ReactNode;
  /**
   * Rendered at the same place in the tree in both states, so React keeps their state when the
   * cover comes and goes.
   */
  readonly children: ReactNode;
}

/** Lays a cover over its content, which stays mounted but silent. */
export function Covered({ covered, notice, children }: CoveredProps) {
  // The cover comes after the content and is positioned absolutely, which draws it on top without
  // changing the layout beneath.
  const styles = useStyles();
  return (
    <View style={styles.whole}>
      <SilentView silent={covered} style={styles.whole}>
        {children}
      </SilentView>
      {covered && (
        <View aria-modal role="dialog" style={styles.cover}>
          {notice}
        </View>
      )}
    </View>
  );
}

/** A short text in the middle of the window. */
export function Notice({ width, children }: { readonly width: number; readonly children: ReactNode }) {
  // The container grows to at least the window's height, which centres a short text, while a
  // longer one scrolls. `width` is an upper limit: in a narrower window the column shrinks with
  // it.
  const styles = useStyles();
  return (
    <ScrollView style={styles.page} contentContainerStyle={styles.centred}>
      <View style={[styles.column, { maxWidth: width }]}>{children}</View>
    </ScrollView>
  );
}

/**
 * Exposed as a level 1 heading, since it stands where a screen's own title would be.
 */
export function NoticeHeading({ children }: { readonly children: string }) {
  const styles = useStyles();
  return (
    <Text role="heading" aria-level={1} style={styles.heading}>
      {children}
    </Text>
  );
}

export function NoticeText({ children }: { readonly children: string }) {
  return <Text style={useStyles().text}>{children}</Text>;
}

/** What a person may have to read out to somebody who helps. */
export function NoticeFact({ children }: { readonly children: string }) {
  // Selectable, so the text can be copied as well as read out.
  const styles = useStyles();
  return (
    <View style={styles.fact}>
      <Text selectable style={styles.factText}>
        {children}
      </Text>
    </View>
  );
}

/**
 * The label serves both as the visible text and as the accessible name, so the two can't drift
 * apart.
 */
export function NoticeButton({ label, onPress }: { readonly label: string; readonly onPress: () => void }) {
  const styles = useStyles();
  return (
    <Touchable role="button" aria-label={label} onPress={onPress} style={styles.button}>
      <Text style={styles.buttonLabel}>{label}</Text>
    </Touchable>
  );
}

export function Spinner() {
  return <ActivityIndicator color={useTheme().colors.brand500} />;
}

/** A window that opens as fast as usual shows no spinner. */
export function LoadingView() {
  // The background is there from the first render; only the spinner waits, so a load that ends
  // within 400 ms never flashes one.
  const styles = useStyles();
  return <View style={styles.loading}>{useAfter(SPINNER_AFTER_MS) && <Spinner />}</View>;
}

interface BusyNoticeProps {
  readonly title: string;
  readonly detail: string;
}

/** Why the window has to wait. */
export function BusyNotice({ title, detail }: BusyNoticeProps) {
  // Shows its spinner at once, unlike `LoadingView`, because there is a message to go with it. The
  // status role lets assistive technology announce the text without moving the focus.
  const styles = useStyles();
  return (
    <View role="status" style={styles.busy}>
      <Spinner />
      <Text style={styles.busyTitle}>{title}</Text>
      <Text style={styles.busyDetail}>{detail}</Text>
    </View>
  );
}

/**
 * `busy` and `loading` fill their parent through `flex: 1`, so they need one that has a height,
 * such as the cover. Both paint the background themselves and so also work without it.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  whole: { flex: 1 },
  cover: { ...StyleSheet.absoluteFill, backgroundColor: colors.bg },
  page: { flex: 1, backgroundColor: colors.bg },
  centred: { flexGrow: 1, justifyContent: 'center', padding: 24 },
  column: { width: '100%', alignSelf: 'center', gap: 14 },
  heading: type.hero,
  text: { ...type.body, fontSize: 15, lineHeight: 22 },
  fact: { padding: 12, borderRadius: radius.control, backgroundColor: colors.surfaceRaised },
  factText: { ...type.packet, fontSize: 12, lineHeight: 18 },
  button: {
    alignSelf: 'flex-start',
    minHeight: 46,
    paddingHorizontal: 22,
    marginTop: 6,
    borderRadius: radius.control,
    backgroundColor: colors.brand500,
    justifyContent: 'center',
  },
  buttonLabel: { fontFamily: fonts.heading, fontSize: 15, color: colors.onBrand },
  busy: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 10, padding: 32, backgroundColor: colors.bg },
  busyTitle: { ...type.bodyStrong, marginTop: 8, textAlign: 'center' },
  busyDetail: { ...type.secondary, maxWidth: 380, textAlign: 'center' },
  loading: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: colors.bg },
}));
