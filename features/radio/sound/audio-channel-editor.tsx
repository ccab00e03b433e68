/*
 * Picks the editor for an audio channel by platform: one for the desktop, one for phones, and only
 * an explanatory text on the web.
 */
import { isDesktop } from '../../../foundation/desktop';
import { useT } from '../../../foundation/locale/i18n-provider';
import { appFacts } from '../../../native/app-facts';
import type { ChannelEditorProps } from '../channel/channel-editor';
import { TextBlock } from '../device-parts';
import { ComputerAudioEditor } from './computer-audio-editor';
import { PhoneAudioEditor } from './phone-audio-editor';

/** The station's own modem, which hears and feeds a radio through sound devices. */
export function AudioChannelEditor(props: ChannelEditorProps) {
  const t = useT();
  // Asked before the platform, so the desktop app gets its editor whatever platform it reports.
  if (isDesktop()) return <ComputerAudioEditor {...props} />;
  if (appFacts.platform === 'web') return <TextBlock text={t('audio.webNotes')} />;
  return <PhoneAudioEditor {...props} />;
}
