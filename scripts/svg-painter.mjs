import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { Failure } from './command.mjs';
import { findChromium } from './find-chromium.mjs';
import { PROJECT } from './project.mjs';

const PACKAGE = 'node_modules/@expo-google-fonts';

/** The app's fonts, by the family that drawings call them. */
const FONTS = {
  heading: `${PACKAGE}/archivo/800ExtraBold/Archivo_800ExtraBold.ttf`,
  mono: `${PACKAGE}/ibm-plex-mono/600SemiBold/IBMPlexMono_600SemiBold.ttf`,
};

/** Hands on a function that turns an SVG drawing into the bytes of a picture, by way of a browser. */
export async function withPainter(families, work) {
  const executablePath = findChromium();
  if (!executablePath) throw new Failure('Drawing needs Chromium or Chrome. CHROMIUM may name the program.');
  const style = `<style>${families.map(fontFace).join('')}</style>`;
  const browser = await chromium.launch({ executablePath });
  try {
    const page = await browser.newPage();
    await work(async (svg, { width, height = width, type = 'image/png' }) => {
      // A drawing is a document of its own, which sees no font but those inside it.
      const drawing = svg.replace('<svg', `<svg width="${width}" height="${height}"`).replace('>', `>${style}`);
      return Buffer.from(await page.evaluate(painted, { drawing, width, height, type }), 'base64');
    });
  } finally {
    await browser.close();
  }
}

function fontFace(family) {
  const font = readFileSync(join(PROJECT, FONTS[family])).toString('base64');
  return `@font-face { font-family: ${family}; src: url(data:font/ttf;base64,${font}); }`;
}

/** Runs in the browser. */
async function painted({ drawing, width, height, type }) {
  const picture = new Image();
  picture.src = `data:image/svg+xml,${encodeURIComponent(drawing)}`;
  await picture.decode();
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d').drawImage(picture, 0, 0, width, height);
  const bytes = new Uint8Array(await (await canvas.convertToBlob({ type, quality: 0.9 })).arrayBuffer());
  let text = '';
  for (let at = 0; at < bytes.length; at += 4096) text += String.fromCharCode(...bytes.subarray(at, at + 4096));
  return btoa(text);
}
