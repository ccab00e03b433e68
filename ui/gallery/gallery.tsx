/*
 * Shows one chapter at a time under a row of buttons that choose it. The name of the chapter is
 * local state, looked up in a table of components to find what to render. Scheme and language are
 * not kept here: their switches write to the stores that the component also subscribes to, so a
 * change comes back through the subscription and renders the page again.
 */
import { useState, useSyncExternalStore } from 'react';
import { Text, View } from 'react-native';
import { getLanguage, setLanguage, subscribeLanguage } from '../../foundation/locale/language';
import { getThemeMode, setThemeMode, subscribeThemeMode } from '../../foundation/theme-mode';
import { Segmented } from '../settings/controls';
import { SettingsPage } from '../settings/page';
import { useShared } from '../settings/shared';
import { makeStyles } from '../theme';
import { Touchable } from '../touchable';
import { FloatingChapter } from './floating-chapter';
import { IconsChapter } from './icons-chapter';
import { ListChapter } from './list-chapter';
import { LongWordsChapter } from './long-words-chapter';
import { LookChapter } from './look-chapter';
import { PiecesChapter } from './pieces-chapter';
import { SettingsChapter } from './settings-chapter';
import { SymbolsChapter } from './symbols-chapter';

/**
 * The keys are at once the captions of the buttons, in this order, and the names that the chapter
 * property accepts. A new chapter needs no more than an entry here.
 */
const CHAPTERS = {
  look: LookChapter,
  pieces: PiecesChapter,
  settings: SettingsChapter,
  floating: FloatingChapter,
  words: LongWordsChapter,
  icons: IconsChapter,
  symbols: SymbolsChapter,
  list: ListChapter,
};

/**
 * Object.keys is typed as plain strings; the cast brings the exact names back, so that a lookup in
 * CHAPTERS is checked.
 */
const NAMES = Object.keys(CHAPTERS) as readonly (keyof typeof CHAPTERS)[];

/** Every piece in every state: the visual check for whatever changes the look. Its words are no texts of the app. */
export default function Gallery({ chapter }: { readonly chapter?: string }) {
  const shared = useShared();
  const styles = useStyles();
  // The property only sets the start: 'icons' opens the icons, while a missing or unknown name
  // falls back to 'look'. A later change of the property does not move a gallery that is already
  // mounted.
  const [shown, setShown] = useState(NAMES.find((name) => name === chapter) ?? 'look');
  const mode = useSyncExternalStore(subscribeThemeMode, getThemeMode, getThemeMode);
  const language = useSyncExternalStore(subscribeLanguage, getLanguage, getLanguage);
  // The local name needs its capital letter, or JSX would take it for a built-in element. Another
  // chapter is another component type, so React unmounts the old one and its state starts afresh
  // on return.
  const Chapter = CHAPTERS[shown];
  return (
    <SettingsPage title="Gallery">
      <View style={[shared.chipRow, styles.chapters]}>
        {NAMES.map((name) => (
          <Touchable
            key={name}
            role="button"
            aria-selected={name === shown}
            onPress={() => setShown(name)}
            style={[shared.chip, name === shown && shared.chipActive]}
          >
            <Text style={[shared.chipText, name === shown && shared.chipTextActive]}>{name}</Text>
          </Touchable>
        ))}
        <Segmented label="Scheme" value={mode} options={MODES} onChange={setThemeMode} />
        <Segmented label="Language" value={language} options={LANGUAGES} onChange={setLanguage} />
      </View>
      <Chapter />
    </SettingsPage>
  );
}

/**
 * Without as const the values would widen to string and no longer tell the compiler which modes
 * exist.
 */
const MODES = [
  { value: 'system', label: 'auto' },
  { value: 'light', label: 'light' },
  { value: 'dark', label: 'dark' },
] as const;

/** Turkish shows labels as they are written; every other language shows them in capitals. */
const LANGUAGES = [
  { value: 'en', label: 'EN' },
  { value: 'tr', label: 'TR' },
] as const;

const useStyles = makeStyles(() => ({
  chapters: {
    alignItems: 'center',
    width: '100%',
    maxWidth: 720,
    alignSelf: 'center',
    paddingHorizontal: 14,
    paddingBottom: 12,
  },
}));
