/*
 * Turns sound into Morse text and text into Morse sound for the station. The current listening is
 * kept in one variable, and a new start, a stop command, a failing input and the stop of the group
 * all end it by the same function. A text becomes a keyer, which the sender plays on the way out
 * that `channels` chooses; the name of that way is the answer to the caller.
 */
import { MorseKeyer } from '../../modem/morse-keyer';
import { type Arguments, type CommandGroup, type EmitEvent, forStation } from '../command';
import { CwListener } from '../sound/cw-listener';
import { CwSender } from '../sound/cw-sender';
import { deviceOf, listenTo, listSoundDevices } from '../sound/sound-card';
import type { SoundChannels } from '../sound/sound-channels';

interface Listening {
  readonly listener: CwListener;
  readonly source: string;
  readonly endInput: () => Promise<void>;
}

/** Morse code as sound. While an audio channel runs, it comes and goes by its sound card, and its radio is keyed for it. */
export function cwCommands(emit: EmitEvent, channels: SoundChannels): CommandGroup {
  const sender = new CwSender(emit);
  let listening: Listening | null = null;

  async function listen(options: Arguments): Promise<string> {
    await endListening();
    const { inputs } = await listSoundDevices();
    const input = deviceOf(inputs, options.text('inputId'), options.text('inputName'));
    const band = { minHz: options.integer('minHz', 100, 3000), maxHz: options.integer('maxHz', 100, 3000) };
    const listener = new CwListener(band, emit);
    const endInput = await listenTo(input, {
      onSound: (samples) => listener.hear(channels.heard(samples)),
      onOverrun: () => listener.overruns++,
      onEnd: (error) => void endListening(error),
    });
    const source = options.flag('viaChannel') ? 'audio-channel' : 'sound-card';
    // Set only once the input is open: if the card can't be opened, `cw_stats` goes on answering
    // with an empty object.
    listening = { listener, source, endInput };
    return source;
  }

  async function endListening(error: Error | null = null): Promise<void> {
    if (!listening) return;
    const { listener, endInput } = listening;
    // Cleared before the first wait, so that a second call, such as from `onEnd` while the input
    // is closing, returns at once.
    listening = null;
    await endInput();
    listener.stop();
    const { overruns } = listener;
    if (overruns > 0) emit('cw-note', { text: `some sound was lost, as the computer was too slow: ${overruns} times` });
    if (error) emit('cw-stopped', { reason: error.message });
  }

  async function send(options: Arguments): Promise<string> {
    const keyer = keyerFor(options);
    // Checked before a way out is asked for, so a text without any Morse sign never touches a
    // card.
    if (keyer.seconds === 0) throw new Error('Morse has no sign for any of this.');
    const way = await channels.wayOut(options, options.text('outputId'), options.text('outputName'));
    await sender.send(options.text('text'), keyer, way);
    return way.name;
  }

  return {
    commands: {
      cw_start: forStation((args) => listen(args.record('options'))),
      cw_stop: forStation(() => endListening()),
      cw_stats: forStation(() => {
        if (!listening) return {};
        const { listener, source } = listening;
        // Spread first, so that `listening` and `source` from here win over stats of the same
        // name.
        return { ...listener.stats, listening: true, source };
      }),
      cw_send_seconds: forStation((args) => keyerFor(args.record('options')).seconds),
      cw_send: forStation((args) => send(args.record('options'))),
      cw_stop_sending: forStation(() => sender.stop()),
      cw_is_sending: forStation(() => sender.isSending),
    },
    async stop() {
      sender.stop();
      await endListening();
    },
  };
}

function keyerFor(options: Arguments): MorseKeyer {
  // Foretelling the seconds and sending both build their keyer here, so the same options give the
  // same length. Without `hold` the level is 0, whatever `holdLevel` says.
  return new MorseKeyer({
    text: options.text('text'),
    wpm: options.integer('wpm', 5, 60),
    spacingWpm: options.integer('spacingWpm', 0, 60),
    pitchHz: options.integer('pitchHz', 300, 2500),
    hold: options.flag('hold') ? Number(options.value('holdLevel')) : 0,
  });
}
