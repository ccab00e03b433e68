/*
 * Shows the pieces that open above the page: tip, menu, sheets, time picker, dialogs and a picture
 * that zooms. A row either puts a name into one shared state, which makes the matching overlay
 * visible, or calls a dialog function that needs no state here. What the user picks in the menu or
 * answers to the question comes back as the title of the first card, so that the result of a press
 * can be read on the page.
 */
import { useState } from 'react';
import { Text, TextInput } from 'react-native';
import { InfoTip } from '../help/info-tip';
import { confirmDialog, noticeDialog } from '../overlays/dialogs';
import { ActionSheet, Sheet } from '../overlays/sheet';
import { TimePickerSheet } from '../overlays/time-picker-sheet';
import { ZoomableImage } from '../pictures/zoomable-image';
import { GroupBody } from '../settings/groups';
import { NavRow } from '../settings/rows';
import { useShared } from '../settings/shared';
import { useTheme } from '../theme';
import { Chapter, Specimens } from './chapter';

const TIP =
  'Packets that ask for it are repeated once. Your own callsign replaces the alias, so that everybody can see which way a packet came.';

/**
 * Both times open the same picker and differ only in its hour12, which is true for 'time12' alone.
 */
type Floating = 'menu' | 'sheet' | 'time' | 'time12' | 'picture';

export function FloatingChapter() {
  const shared = useShared();
  const { type } = useTheme();
  // One value instead of a flag for each overlay, so that two of them can never be asked for at
  // once; null means that all are closed.
  const [open, setOpen] = useState<Floating | null>(null);
  const [answer, setAnswer] = useState('Nothing chosen yet');
  // Minutes since midnight: 19 * 60 + 30 is 1170, which is 19:30 or 7:30 in the evening. Both
  // forms of the picker read and write this value, so a time picked in one is preset in the other.
  const [minute, setMinute] = useState(19 * 60 + 30);
  const close = () => setOpen(null);

  // Serves the Question row as well as the Delete entry of the menu. It waits for the dialog to
  // settle, and until then the title keeps the previous answer.
  async function ask() {
    const confirmed = await confirmDialog({
      title: 'Delete this conversation?',
      body: 'Its 214 messages are gone for good. DL1ABC-9 is not told.',
      cancelText: 'Cancel',
      confirmText: 'Delete',
      destructive: true,
    });
    setAnswer(confirmed ? 'Deleted' : 'Kept');
  }

  return (
    <Chapter>
      <Specimens title={answer}>
        <Text style={type.body}>A tip explains what it stands beside</Text>
        <InfoTip label="About the tip" placement="gallery" docs="messaging#message-templates">
          {TIP}
        </InfoTip>
      </Specimens>
      <NavRow title="Menu" onPress={() => setOpen('menu')} />
      <NavRow title="Sheet with a field" onPress={() => setOpen('sheet')} />
      <NavRow title="Time, 24 hours" onPress={() => setOpen('time')} />
      <NavRow title="Time, 12 hours" onPress={() => setOpen('time12')} />
      <NavRow title="Question" onPress={ask} />
      <NavRow
        title="Notice"
        onPress={() =>
          noticeDialog({ title: 'No radio answers', body: 'Switch it on and hold it near this computer.' })
        }
      />
      <NavRow title="Picture" onPress={() => setOpen('picture')} />

      <ActionSheet
        visible={open === 'menu'}
        title="DL1ABC-9"
        subtitle="Heard 4 minutes ago on 144.800"
        onClose={close}
        actions={[
          { label: 'Open the station page', onPress: () => setAnswer('Station page') },
          { label: 'Mute', detail: 'New messages arrive without a notification', onPress: () => setAnswer('Muted') },
          { label: 'Archive', onPress: () => setAnswer('Archived') },
          { label: 'Delete', destructive: true, onPress: ask },
        ]}
      />
      <Sheet visible={open === 'sheet'} onClose={close} label="New group" keyboard dismissOnSwipeDown>
        <GroupBody>
          <Text style={type.navTitle}>New group</Text>
          <Text style={type.secondary}>Everybody who listens for its name reads what is sent to it.</Text>
          <TextInput style={shared.input} aria-label="Name" placeholder="HIKERS" autoFocus />
        </GroupBody>
      </Sheet>
      <TimePickerSheet
        visible={open === 'time' || open === 'time12'}
        hour12={open === 'time12'}
        title="Remind me at"
        value={minute}
        onClose={close}
        onPick={setMinute}
      />
      <Sheet visible={open === 'picture'} onClose={close} label="Picture" padBottom={false} style={{ height: 480 }}>
        <ZoomableImage uri={PICTURE} size={{ width: 320, height: 256 }} label="Test card" />
      </Sheet>
    </Chapter>
  );
}

/**
 * The drawing is encoded because a bare # in a data URI, as in the colour #3d6fb8, would begin a
 * fragment and cut the picture off there. Its width and height of 320 by 256 match the size given
 * to ZoomableImage; change them together.
 */
const PICTURE = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" width="320" height="256"><rect width="320" height="256" fill="#3d6fb8"/>
  <circle cx="240" cy="70" r="28" fill="#f5b455"/><path d="M0 256 90 120l60 70 50-60 120 126z" fill="#2c7a45"/>
  <text x="16" y="36" font-family="monospace" font-size="22" fill="#fff">DL1ABC</text></svg>`,
)}`;
