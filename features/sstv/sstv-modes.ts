import type { SstvMode, SstvSegment } from '../../modem/sstv-mode';

/** In the order of the table: the first is what the station sends in when the chosen one is unknown. */
export const SSTV_MODES: readonly SstvMode[] = [
  {
    name: 'Robot 36',
    vis: 8,
    width: 320,
    height: 240,
    linesPerScan: 1,
    colour: 'yuv',
    layouts: [robotScan(88, 1500, 'V', 1900), robotScan(88, 2300, 'U', 1900)],
  },
  {
    name: 'Robot 72',
    vis: 12,
    width: 320,
    height: 240,
    linesPerScan: 1,
    colour: 'yuv',
    layouts: [[...robotScan(138, 1500, 'V', 1900), ['tone', 4.5, 2300], ['tone', 1.5, 1500], ['pixels', 69, 'U']]],
  },
  martin('Martin 1', 44, 146.432),
  martin('Martin 2', 40, 73.216),
  scottie('Scottie 1', 60, 138.24),
  scottie('Scottie 2', 56, 88.064),
  scottie('Scottie DX', 76, 345.6),
  pd('PD50', 93, 320, 256, 91.52),
  pd('PD90', 99, 320, 256, 170.24),
  pd('PD120', 95, 640, 496, 121.6),
  pd('PD160', 98, 512, 400, 195.584),
  pd('PD180', 96, 640, 496, 183.04),
  pd('PD240', 97, 640, 496, 244.48),
  pd('PD290', 94, 800, 616, 228.8),
];

/** The modes that the International Space Station sends in. */
const SSTV_ISS_MODES: readonly string[] = ['PD120', 'PD180'];

/** The album that received pictures go to. */
export const SSTV_DEFAULT_ALBUM = 'Quilvane SSTV';

/** The table as the modem takes it. */
export function sstvModesJson(): string {
  return JSON.stringify(SSTV_MODES);
}

/** The name of a mode in the table, or an empty text, which leaves it to the decoder. */
export function asSstvMode(value: unknown): string {
  return SSTV_MODES.find((mode) => mode.name === value)?.name ?? '';
}

export function sstvFamilyOf(name: string): string {
  return name.startsWith('PD') ? 'PD' : (name.split(' ')[0] ?? name);
}

export interface SstvModeFamily {
  readonly name: string;
  readonly modes: readonly SstvMode[];
}

/** The families that the ISS sends in come first. */
export function sstvModeFamilies(): readonly SstvModeFamily[] {
  const names = [...new Set(SSTV_MODES.map((mode) => sstvFamilyOf(mode.name)))];
  const families = names.map((name) => ({
    name,
    modes: SSTV_MODES.filter((mode) => sstvFamilyOf(mode.name) === name),
  }));
  return firstThose(families, (family) => family.modes.some(isIssMode));
}

export function sstvModesForPicker(): readonly SstvMode[] {
  return firstThose(SSTV_MODES, isIssMode);
}

function isIssMode(mode: SstvMode): boolean {
  return SSTV_ISS_MODES.includes(mode.name);
}

function firstThose<Item>(items: readonly Item[], test: (item: Item) => boolean): readonly Item[] {
  return [...items.filter(test), ...items.filter((item) => !test(item))];
}

// The published patterns of one scan

function robotScan(luminanceMs: number, separatorHz: number, channel: 'U' | 'V', porchHz: number): SstvSegment[] {
  return [
    ['sync', 9],
    ['tone', 3, 1500],
    ['pixels', luminanceMs, 'Y'],
    ['tone', 4.5, separatorHz],
    ['tone', 1.5, porchHz],
    ['pixels', luminanceMs / 2, channel],
  ];
}

function martin(name: string, vis: number, lineMs: number): SstvMode {
  const porch = ['tone', 0.572, 1500] as const;
  const layout: readonly SstvSegment[] = [
    ['sync', 4.862],
    porch,
    ['pixels', lineMs, 'G'],
    porch,
    ['pixels', lineMs, 'B'],
    porch,
    ['pixels', lineMs, 'R'],
    porch,
  ];
  return { name, vis, width: 320, height: 256, linesPerScan: 1, colour: 'rgb', layouts: [layout] };
}

/** The sync stands before the red line, inside the scan, so a pulse of its own has to open the picture. */
function scottie(name: string, vis: number, lineMs: number): SstvMode {
  const porch = ['tone', 1.5, 1500] as const;
  const layout: readonly SstvSegment[] = [
    porch,
    ['pixels', lineMs, 'G'],
    porch,
    ['pixels', lineMs, 'B'],
    ['sync', 9],
    porch,
    ['pixels', lineMs, 'R'],
  ];
  return { name, vis, width: 320, height: 256, linesPerScan: 1, colour: 'rgb', leadInMs: 9, layouts: [layout] };
}

function pd(name: string, vis: number, width: number, height: number, lineMs: number): SstvMode {
  const layout: readonly SstvSegment[] = [
    ['sync', 20],
    ['tone', 2.08, 1500],
    ['pixels', lineMs, 'Y'],
    ['pixels', lineMs, 'V'],
    ['pixels', lineMs, 'U'],
    ['pixels', lineMs, 'Y2'],
  ];
  return { name, vis, width, height, linesPerScan: 2, colour: 'yuv', layouts: [layout] };
}
