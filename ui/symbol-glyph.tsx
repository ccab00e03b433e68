import { StyleSheet, View } from 'react-native';
import { ALTERNATE_CELLS, OVERLAY_CELLS, PRIMARY_CELLS } from '../assets/symbols';
import { useT } from '../foundation/locale/i18n-provider';
import { PackedPicture } from '../native/packed-picture';
import { overlayCharacter, symbolLabel } from './symbols';
import { useTheme } from './theme';

interface SymbolGlyphProps {
  /** The symbol's table character; the primary table without one. */
  readonly table?: string;
  readonly code: string;
  readonly size?: number;
  /** Whether screen readers say the symbol's name. Leave it out where the name stands beside it. */
  readonly spoken?: boolean;
}

const FIRST_CELL = 0x21;

/** The symbol of a station or object, from the packaged cells. */
export function SymbolGlyph({ table = '/', code, size = 24, spoken = false }: SymbolGlyphProps) {
  useT(); // Another language brings another name.
  const { colors } = useTheme();
  const square = { width: size, height: size };
  const index = code.charCodeAt(0) - FIRST_CELL;
  const cell = (table === '/' ? PRIMARY_CELLS : ALTERNATE_CELLS)[index];
  if (cell === undefined) {
    return <View style={[square, { borderRadius: size / 2, backgroundColor: colors.neutral400 }]} />;
  }

  const label = spoken ? symbolLabel(table, code) : undefined;
  const overlay = overlayCharacter(table);
  if (overlay === null) return <PackedPicture source={cell} size={size} label={label} />;
  const mark = OVERLAY_CELLS[overlay.charCodeAt(0) - FIRST_CELL];
  return (
    <View style={square} role={label ? 'img' : undefined} aria-label={label} accessible={label !== undefined}>
      <PackedPicture source={cell} size={size} />
      {mark !== undefined && (
        <View style={StyleSheet.absoluteFill}>
          <PackedPicture source={mark} size={size} />
        </View>
      )}
    </View>
  );
}
