/**
 * Lists sound devices, records and plays by the library PortAudio, which looks for devices only when it starts:
 *
 *     LIBRARY list
 *     LIBRARY record DEVICE
 *     LIBRARY play DEVICE
 *
 * DEVICE is a name, or "default" for the system's own choice. Plain JavaScript, so that it runs from the source folder.
 */
import { constants, setPriority } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import koffi from 'koffi';

const SAMPLE_RATE = 48_000;
/** Short periods, so that a packet's end is heard before others begin to send. Of more than seven Windows makes longer ones. */
const PERIOD_FRAMES = 960;
const BUFFERED_SECONDS = (7 * PERIOD_FRAMES) / SAMPLE_RATE;
const POLL_MS = 10;

const INT16 = 8;
const OVERFLOWED = -9981;
const UNDERFLOWED = -9980;
const HOST_ERROR = -9999;

const [path, task, device] = process.argv.slice(2);

// The library's functions, as its header declares them.
const library = koffi.load(path);
koffi.opaque('PaStream');
koffi.struct('PaHostApiInfo', {
  structVersion: 'int',
  type: 'int',
  name: 'str',
  deviceCount: 'int',
  defaultInputDevice: 'int',
  defaultOutputDevice: 'int',
});
koffi.struct('PaDeviceInfo', {
  structVersion: 'int',
  name: 'str',
  hostApi: 'int',
  maxInputChannels: 'int',
  maxOutputChannels: 'int',
});
koffi.struct('PaStreamParameters', {
  device: 'int',
  channelCount: 'int',
  sampleFormat: 'ulong',
  suggestedLatency: 'double',
  hostApiSpecificStreamInfo: 'void *',
});
koffi.struct('PaHostErrorInfo', { hostApiType: 'int', errorCode: 'long', errorText: 'str' });
const initialize = library.func('int Pa_Initialize()');
const getDefaultHostApi = library.func('int Pa_GetDefaultHostApi()');
const getHostApiInfo = library.func('PaHostApiInfo *Pa_GetHostApiInfo(int hostApi)');
const toDeviceIndex = library.func('int Pa_HostApiDeviceIndexToDeviceIndex(int hostApi, int hostApiDeviceIndex)');
const getDeviceInfo = library.func('PaDeviceInfo *Pa_GetDeviceInfo(int device)');
const getErrorText = library.func('str Pa_GetErrorText(int errorCode)');
const getLastHostErrorInfo = library.func('PaHostErrorInfo *Pa_GetLastHostErrorInfo()');
const openStream = library.func(
  `int Pa_OpenStream(_Out_ PaStream **stream, PaStreamParameters *inputParameters, PaStreamParameters *outputParameters,
     double sampleRate, ulong framesPerBuffer, ulong streamFlags, void *streamCallback, void *userData)`,
);
const startStream = library.func('int Pa_StartStream(PaStream *stream)');
const abortStream = library.func('int Pa_AbortStream(PaStream *stream)');
const getReadAvailable = library.func('long Pa_GetStreamReadAvailable(PaStream *stream)');
const readStream = library.func('int Pa_ReadStream(PaStream *stream, void *buffer, ulong frames)');
const getWriteAvailable = library.func('long Pa_GetStreamWriteAvailable(PaStream *stream)');
const writeStream = library.func('int Pa_WriteStream(PaStream *stream, void *buffer, ulong frames)');

try {
  setPriority(constants.priority.PRIORITY_HIGH);
} catch {
  // Only Windows grants that to everybody. Sound with gaps is lost, and this needs little of the processor.
}
try {
  checked(initialize());
  if (task === 'list') console.log(JSON.stringify({ inputs: listed('Input'), outputs: listed('Output') }));
  else if (task === 'record') await record(opened('Input'));
  else await play(opened('Output'));
} catch (error) {
  console.error(`PortAudio: ${error.message}`);
  process.exitCode = 1;
}

function checked(answer) {
  if (answer >= 0) return answer;
  const ofSystem = answer === HOST_ERROR && koffi.decode(getLastHostErrorInfo(), 'PaHostErrorInfo').errorText;
  throw new Error(ofSystem || getErrorText(answer));
}

/** What the system's first interface to its devices knows: others, such as Windows has, lead to the same devices. */
function hostApi() {
  const index = checked(getDefaultHostApi());
  return { index, ...koffi.decode(getHostApiInfo(index), 'PaHostApiInfo') };
}

/** The numbers of the devices by their names. */
function devices(direction) {
  const api = hostApi();
  const found = new Map();
  for (let i = 0; i < api.deviceCount; i++) {
    const index = toDeviceIndex(api.index, i);
    const { name, [`max${direction}Channels`]: channels } = koffi.decode(getDeviceInfo(index), 'PaDeviceInfo');
    // Windows lists its own choice among them.
    if (channels === 0 || (process.platform === 'win32' && name.endsWith(` - ${direction}`))) continue;
    let ownName = name;
    for (let copy = 2; found.has(ownName); copy++) ownName = `${name} (${copy})`;
    found.set(ownName, index);
  }
  return found;
}

function listed(direction) {
  return getDefaultHostApi() < 0 ? [] : [...devices(direction).keys()];
}

function opened(direction) {
  const index = device === 'default' ? hostApi()[`default${direction}Device`] : devices(direction).get(device);
  if (index === undefined || index < 0) throw new Error('No such device');
  const end = { device: index, channelCount: 1, sampleFormat: INT16, suggestedLatency: BUFFERED_SECONDS };
  const ends = direction === 'Input' ? [end, null] : [null, end];
  const stream = [null];
  checked(openStream(stream, ...ends, SAMPLE_RATE, PERIOD_FRAMES, 0, null, null));
  checked(startStream(stream[0]));
  return stream[0];
}

async function record(stream) {
  for (;;) {
    const frames = checked(getReadAvailable(stream));
    if (frames > 0) {
      const sound = Buffer.alloc(2 * frames);
      const answer = readStream(stream, sound, frames);
      if (answer === OVERFLOWED) console.error('overrun!!!');
      else checked(answer);
      process.stdout.write(sound);
    }
    await sleep(POLL_MS);
  }
}

async function play(stream) {
  // Windows begins with silence in its buffers. Once they have run empty, their size is known.
  await sleep(2000 * BUFFERED_SECONDS);
  const size = checked(getWriteAvailable(stream));
  console.log('ready');
  let written = 0;
  /** Answers what doesn't fit yet. */
  const write = (sound) => {
    const frames = Math.min(checked(getWriteAvailable(stream)), sound.length >> 1);
    const answer = frames > 0 ? writeStream(stream, sound, frames) : 0;
    if (answer !== UNDERFLOWED) checked(answer);
    written += frames;
    return sound.subarray(2 * frames);
  };
  let rest = Buffer.alloc(0);
  for await (const bytes of process.stdin) {
    rest = write(Buffer.concat([rest, bytes]));
    for (; rest.length > 1; rest = write(rest)) await sleep(POLL_MS);
  }
  // Some systems cut off what is in their buffers when the sound ends, so silence follows until the last sample is out:
  // a moment after the device has taken it.
  const end = written + 2 * PERIOD_FRAMES;
  while (written - (size - checked(getWriteAvailable(stream))) < end) {
    write(Buffer.alloc(2 * PERIOD_FRAMES));
    await sleep(POLL_MS);
  }
  // macOS would ask for more while the process ends.
  abortStream(stream);
}
