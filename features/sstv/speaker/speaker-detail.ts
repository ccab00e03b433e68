/*
 * Turns the state that the modem reports into a message key and a tone, with separate wordings for
 * computers and phones.
 */
import type { MessageKey } from '../../../i18n/catalog';

/** What stands under the switch for playing on the speaker what is heard, or what is sent. */
interface SpeakerDetail {
  readonly key: MessageKey;
  readonly tone: 'normal' | 'warning';
}

/** By what the modem tells of it. */
export function speakerDetail(state: string, copy: 'heard' | 'sent', isComputer: boolean): SpeakerDetail {
  // A microphone in use or a missing speaker has its own text on a phone but keeps the normal
  // tone, as does a state that isn't known here.
  const tone = state === 'refused' || state === 'moved' || state === 'failed' ? 'warning' : 'normal';
  return { key: (isComputer ? onComputer : onPhone)(state, copy), tone };
}

/**
 * Refusal and failure read the same for heard and sent sound; the ordinary text is what differs.
 */
function onComputer(state: string, copy: 'heard' | 'sent'): MessageKey {
  if (state === 'refused') return 'sstv.speaker.refused.computer';
  if (state === 'failed') return 'sstv.speaker.failed.computer';
  return copy === 'heard' ? 'sstv.speaker.detail.computer' : 'sstv.sendSpeaker.detail.computer';
}

function onPhone(state: string, copy: 'heard' | 'sent'): MessageKey {
  switch (state) {
    case 'microphone':
      return 'sstv.speaker.microphone';
    // Both states share one text, which differs by what is being copied.
    case 'refused':
    case 'moved':
      return copy === 'heard' ? 'sstv.speaker.refused' : 'sstv.sendSpeaker.refused';
    case 'no-speaker':
      return 'sstv.speaker.noSpeaker';
    case 'failed':
      return 'sstv.speaker.failed';
    // The state is a plain string, so an unfamiliar one ends here with the ordinary description.
    default:
      return copy === 'heard' ? 'sstv.speaker.detail' : 'sstv.sendSpeaker.detail';
  }
}
