/** Kinds of radios and TNCs that are known by the names of their devices, in the order in which they are tried. */
const MODELS = [
  ['bb-link', (name) => /b\.b\. ?link|bb ?link/.test(name)],
  ['mobilinkd', (name) => name.includes('mobilinkd') || /(?<![a-z0-9])tnc[\s-]?[234](?![a-z0-9])/.test(name)],
  ['kenwood-thd7x', (name) => /th[\s-]?d7[245]/.test(name)],
  ['uv-50pro', (name) => /uv-?50\s?pro/.test(name)],
  ['vr-n7600', (name) => /vr-?n7600/.test(name)],
  ['vr-n7500', (name) => /vr-?n7500/.test(name)],
  ['uv-pro', (name) => name === 'uv-p' || /uv-?pro|vr-n76|ga-5wb/.test(name)],
  ['td-h', (name) => /td[\s-]?h[389]/.test(name)],
  ['ailunce-ha2', (name) => name.includes('ailunce') && /ha-?2(?![0-9])/.test(name)],
  ['lora-tracker', (name) => name.includes('lora')],
  ['tnc-generic', (name) => /tnc|kiss/.test(name)],
] as const satisfies readonly (readonly [id: string, matches: (name: string) => boolean])[];

type NamedModelId = (typeof MODELS)[number][0];
export const NAMED_MODEL_IDS: readonly NamedModelId[] = MODELS.map(([id]) => id);

export function radioModelOfName(name: string): NamedModelId | null {
  const normalized = name.trim().toLowerCase();
  return MODELS.find(([, matches]) => matches(normalized))?.[0] ?? null;
}

export function looksLikeTncName(name: string): boolean {
  return radioModelOfName(name) !== null || name.toLowerCase().includes('aprs');
}

export const looksLikeBbLink = nameTest('bb-link');
export const looksLikeMobilinkd = nameTest('mobilinkd');
export const looksLikeAilunceHa2 = nameTest('ailunce-ha2');

/** Tells whether a name is one of this model, also when it could be one of another as well. */
function nameTest(model: NamedModelId): (name: string) => boolean {
  const matches = MODELS.find(([id]) => id === model)?.[1];
  return (name) => matches?.(name.trim().toLowerCase()) ?? false;
}
