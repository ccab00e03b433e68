const SANS = ['Segoe UI', 'Roboto', 'Helvetica Neue', 'Arial', 'Liberation Sans', 'DejaVu Sans'];
const MONO = ['Consolas', 'Menlo', 'Roboto Mono', 'DejaVu Sans Mono', 'Liberation Mono', 'Courier New'];

/** The machine's fonts that take a face's place, by what its name says: "Archivo_600SemiBold". */
export function systemFontsFor(face: string): readonly string[] {
  const isMono = /mono/i.test(face);
  const fonts = isMono ? MONO : SANS;
  const weight = Number(/_(\d{3})/.exec(face)?.[1] ?? 400);
  if (weight < 600) return fonts;
  const bold = fonts.map((font) => `${font} Bold`);
  return isMono || weight >= 700 ? bold : ['Segoe UI Semibold', ...bold];
}

/** Gives each face's name to the first of its fonts that the machine has. */
export function systemFontCss(faces: readonly string[]): string {
  return faces.map((face) => `@font-face{font-family:"${face}";src:${sourcesOf(face)}}`).join('\n');
}

function sourcesOf(face: string): string {
  return systemFontsFor(face)
    .map((font) => `local("${font}")`)
    .join(',');
}
