/*
 * Lays a dialog over the window according to the state of the tab lock. That state picks the label
 * and the content alike: 'lost' leads to a reload, the others to an offer to take over in this
 * tab, with a spinner while that is under way.
 */
import { Text, View } from 'react-native';
import { detached } from '../foundation/detached';
import { useT } from '../foundation/locale/i18n-provider';
import { Overlay } from '../native/overlay';
import { reloadPage, takeOver } from '../native/tab-lock';
import type { TabLockState } from '../native/tab-lock/api';
import { useTabLock } from '../native/tab-lock/use-tab-lock';
import { makeStyles } from '../ui/theme';
import { Notice, NoticeButton, NoticeHeading, NoticeText, Spinner } from './full-page';

/** Over everything, open dialogs too, while another tab has the station or this one has lost its storage. */
export function TabLockCover() {
  const styles = useStyles();
  const t = useT();
  const lock = useTabLock();
  // Names the states that hide the cover, so any other one raises it. The Overlay stays rendered
  // throughout and is only switched by `visible`.
  const shown = lock !== 'held' && lock !== 'waiting';
  return (
    <Overlay
      visible={shown}
      transition="none"
      role="alertdialog"
      label={t(lock === 'lost' ? 'tabLock.lost.title' : 'tabLock.title')}
      backdrop={<View style={styles.backdrop} />}
    >
      <View pointerEvents="box-none" style={styles.window}>
        {lock === 'lost' ? <StorageLost /> : <OpenElsewhere lock={lock} />}
      </View>
    </Overlay>
  );
}

/**
 * Offers no takeover, unlike OpenElsewhere; a reload is the one way on from here.
 */
function StorageLost() {
  const t = useT();
  return (
    <Notice width={440}>
      <NoticeHeading>{t('tabLock.lost.title')}</NoticeHeading>
      <NoticeText>{t('tabLock.lost.body')}</NoticeText>
      <NoticeButton label={t('tabLock.lost.reload')} onPress={reloadPage} />
    </Notice>
  );
}

/**
 * While the lock is 'taking', the spinner replaces the button, so a second press can't start
 * another takeover. 'stuck' adds a line of text and keeps the button, so the user can try again.
 */
function OpenElsewhere({ lock }: { readonly lock: TabLockState }) {
  const styles = useStyles();
  const t = useT();
  return (
    <Notice width={440}>
      <NoticeHeading>{t('tabLock.title')}</NoticeHeading>
      <NoticeText>{t('tabLock.body')}</NoticeText>
      {lock === 'stuck' && <NoticeText>{t('tabLock.stuck')}</NoticeText>}
      {lock === 'taking' ? (
        <View role="status" style={styles.switching}>
          <Spinner />
          <Text style={styles.switchingText}>{t('tabLock.switching')}</Text>
        </View>
      ) : (
        <NoticeButton label={t('tabLock.useHere')} onPress={() => detached('tabLock.takeOver', takeOver())} />
      )}
    </Notice>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  backdrop: { flex: 1, backgroundColor: colors.bg },
  window: { flex: 1 },
  switching: { flexDirection: 'row', alignItems: 'center', gap: 12, height: 46, marginTop: 6 },
  switchingText: type.body,
}));
