/*
 * Loads the font faces the app draws with and tells the caller whether to go on waiting for them.
 * A failure ends the wait just as success does: it is noted in the log, and drawing switches to
 * the system's fonts.
 */
import { Archivo_400Regular } from '@expo-google-fonts/archivo/400Regular';
import { Archivo_600SemiBold } from '@expo-google-fonts/archivo/600SemiBold';
import { Archivo_800ExtraBold } from '@expo-google-fonts/archivo/800ExtraBold';
import { IBMPlexMono_400Regular } from '@expo-google-fonts/ibm-plex-mono/400Regular';
import { IBMPlexMono_600SemiBold } from '@expo-google-fonts/ibm-plex-mono/600SemiBold';
import { useFonts } from 'expo-font';
import { useEffect } from 'react';
import { noteApp } from '../foundation/logs/app-log';
import { drawWithSystemFonts } from '../native/system-fonts';

const FACES = {
  Archivo_400Regular,
  Archivo_600SemiBold,
  Archivo_800ExtraBold,
  IBMPlexMono_400Regular,
  IBMPlexMono_600SemiBold,
};

/** Loads the app's faces. True until they are there, or have failed: the app then goes on with the machine's own. */
export function useAppFonts(): boolean {
  const [loaded, error] = useFonts(FACES);
  useEffect(() => {
    if (!error) return;
    noteApp('app', fontFailureLine(error));
    drawWithSystemFonts(Object.keys(FACES));
  }, [error]);
  return waitingForFonts(loaded, error);
}

export function waitingForFonts(loaded: boolean, error: unknown): boolean {
  return !loaded && !error;
}

export function fontFailureLine(error: unknown): string {
  // Line breaks and other runs of whitespace become one space and 200 characters are the limit, so
  // the log gets one short line. An empty reason takes its parentheses with it.
  const reason = textOf(error).replace(/\s+/g, ' ').trim().slice(0, 200);
  return `fonts: would not load${reason && ` (${reason})`}; drawing with the system font`;
}

function textOf(error: unknown): string {
  // Turning a thrown value into text can throw as well, as `String(Object.create(null))` does.
  try {
    return error instanceof Error ? String(error.message) : String(error);
  } catch {
    return '';
  }
}
