/*
 * Draws the dialogs that wait in the list of open-dialogs, one at a time, and sends the user's
 * answer back there. DialogHost listens to the list and picks what to show, Dialog lays it out in
 * an Overlay, and DialogButton takes the first focus where it should. Each way out goes through
 * closeDialog, which drops the dialog from the list before it answers; the changed list then makes
 * the host show the next one or fade the last one out.
 */
import { useEffect, useId, useRef, useState, useSyncExternalStore } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { t } from '../../foundation/locale/language';
import { Overlay } from '../../native/overlay';
import { useLowWindow } from '../long-list';
import { useMotion } from '../motion';
import { fonts, makeStyles, radius, useTheme } from '../theme';
import { Touchable } from '../touchable';
import { closeDialog, type OpenDialog, openDialogs, subscribeDialogs } from './open-dialogs';

/** Draws the questions and notices of `confirmDialog` and `noticeDialog`, the newest in front. */
export function DialogHost() {
  // React compares the lists by identity, so a change has to put a new array in place, as
  // showDialog and closeDialog do.
  const dialogs = useSyncExternalStore(subscribeDialogs, openDialogs, openDialogs);
  const newest = dialogs.at(-1);
  // The one that just went fades out with its words.
  const [{ shown, turn }, show] = useState({ shown: newest, turn: 0 });
  // Set while drawing, so that React starts over before an outdated dialog reaches the page; the
  // comparison ends the loop. With A open and B added, B is shown with the next turn; once B
  // closes, A is the newest again and gets another turn. When A closes too, newest is undefined:
  // shown stays A and only `visible` turns false.
  if (newest && newest !== shown) show({ shown: newest, turn: turn + 1 });
  // Each has its own buttons: the focus doesn't stay on one that answered another question.
  return shown ? <Dialog key={turn} dialog={shown} visible={newest === shown} /> : null;
}

function Dialog({ dialog, visible }: { readonly dialog: OpenDialog; readonly visible: boolean }) {
  const styles = useStyles();
  const { type } = useTheme();
  const motion = useMotion();
  const low = useLowWindow();
  const { title, body } = dialog.kind === 'question' ? dialog.question : dialog.notice;
  // For a notice the false goes nowhere, as closeDialog answers questions only. A late press
  // during the fade finds the dialog gone from the list and does nothing.
  const dismiss = () => closeDialog(dialog, false);
  const bodyId = useId();

  // At first Enter cancels a destructive question and confirms any other; with `unasked` set,
  // neither button takes the focus. In a low window closeUp comes later in both style lists and
  // wins: the paddings of 24 and 20 become 10 each.
  return (
    <Overlay
      visible={visible}
      transition={motion ? 'fade' : 'none'}
      role="alertdialog"
      label={title}
      describedBy={body ? bodyId : undefined}
      onRequestClose={dismiss}
      backdrop={<Pressable style={styles.backdrop} onPress={dismiss} tabIndex={-1} aria-hidden />}
    >
      <View style={[styles.middle, low && styles.closeUp]} pointerEvents="box-none">
        <View style={[styles.card, low && styles.closeUp]}>
          <ScrollView style={styles.words}>
            <Text role="heading" aria-level={2} style={type.navTitle}>
              {title}
            </Text>
            {body ? (
              <Text id={bodyId} style={[type.body, styles.body]}>
                {body}
              </Text>
            ) : null}
          </ScrollView>
          <View style={[styles.buttons, low && styles.closeToWords]}>
            {dialog.kind === 'question' ? (
              <>
                <DialogButton
                  label={dialog.question.cancelText}
                  look="quiet"
                  preferred={dialog.question.destructive && !dialog.question.unasked}
                  onPress={dismiss}
                />
                <DialogButton
                  label={dialog.question.confirmText}
                  look={dialog.question.destructive ? 'destructive' : 'main'}
                  preferred={!dialog.question.destructive && !dialog.question.unasked}
                  onPress={() => closeDialog(dialog, true)}
                />
              </>
            ) : (
              <DialogButton label={t('common.ok')} look="main" preferred onPress={dismiss} />
            )}
          </View>
        </View>
      </View>
    </Overlay>
  );
}

interface DialogButtonProps {
  readonly label: string;
  /**
   * Picks two styles, the one of this name and the one with "Label" added, so a new look needs
   * both in useStyles.
   */
  readonly look: 'quiet' | 'main' | 'destructive';
  /** Has the focus at first, so that Enter presses it. */
  readonly preferred?: boolean;
  readonly onPress: () => void;
}

function DialogButton({ label, look, preferred, onPress }: DialogButtonProps) {
  const styles = useStyles();
  const button = useRef<View>(null);
  // Runs after the first drawing and then only when `preferred` changes, not when the question
  // does. Without a new key for each dialog, the focus would stay where it was.
  useEffect(() => {
    if (preferred) button.current?.focus();
  }, [preferred]);
  return (
    <Touchable ref={button} role="button" style={[styles.button, styles[look]]} onPress={onPress}>
      <Text style={[styles.buttonLabel, styles[`${look}Label`]]}>{label}</Text>
    </Touchable>
  );
}

const useStyles = makeStyles(({ colors, stateColors, shadowLg }) => ({
  backdrop: { ...StyleSheet.absoluteFill, backgroundColor: colors.scrim, ...({ cursor: 'default' } as object) },
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24 },
  card: {
    width: '100%',
    maxWidth: 400,
    maxHeight: '100%',
    padding: 20,
    borderRadius: radius.sheet,
    backgroundColor: colors.surfaceRaised,
    ...shadowLg,
  },
  // However large letters are, the buttons stay in the window.
  words: { flexGrow: 0 },
  // On a page that is enlarged to 400 %, the question would have no line left.
  closeUp: { padding: 10 },
  closeToWords: { marginTop: 8 },
  body: { marginTop: 8, color: colors.neutral800 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: 8, marginTop: 20 },
  button: {
    minWidth: 88,
    minHeight: 40,
    paddingHorizontal: 16,
    borderRadius: radius.control,
    alignItems: 'center',
    justifyContent: 'center',
  },
  buttonLabel: { fontFamily: fonts.bodySemi, fontSize: 14 },
  quiet: { backgroundColor: colors.surface },
  quietLabel: { color: colors.neutral800 },
  main: { backgroundColor: colors.brand500 },
  mainLabel: { color: colors.onBrand },
  destructive: { backgroundColor: stateColors.failed },
  destructiveLabel: { color: colors.surfaceRaised },
}));
