import { useMemo } from 'react';
import { View } from 'react-native';
import { type JsxAST, parse, SvgAst, type XmlAST } from 'react-native-svg';
import { lightColors, radius } from '../../../ui';

const SIZE = 184;
const QUIET_ZONE = 12;

interface QrCodeProps {
  /** As a server has drawn it. */
  readonly svg: string;
  readonly label: string;
}

/** It stays dark on light in every theme: not every reader takes the opposite. */
export function QrCode({ svg, label }: QrCodeProps) {
  const picture = useMemo(() => plainPicture(svg), [svg]);
  if (!picture) return null;
  return (
    <View role="img" aria-label={label} style={TILE}>
      <SvgAst ast={picture} override={{ width: SIZE, height: SIZE }} />
    </View>
  );
}

const TILE = {
  alignSelf: 'center',
  padding: QUIET_ZONE,
  borderRadius: radius.control,
  backgroundColor: lightColors.surfaceRaised,
} as const;

const SHAPES: ReadonlySet<string> = new Set('svg g defs use path rect circle polygon polyline line'.split(' '));
const PROPERTIES: ReadonlySet<string> = new Set(
  [
    'id href xlinkHref viewBox transform x y width height d points cx cy r rx ry x1 y1 x2 y2',
    'fill fillRule fillOpacity stroke strokeWidth strokeOpacity opacity shapeRendering style',
  ]
    .join(' ')
    .split(' '),
);

/** The shapes of a drawing without anything that runs or is fetched. Null for what is no drawing. */
function plainPicture(svg: string): JsxAST | null {
  try {
    return parse(svg, plain);
  } catch {
    return null;
  }
}

function plain(element: XmlAST): XmlAST {
  const props = Object.entries(element.props).filter(
    ([name, value]) => PROPERTIES.has(name) && staysInside(name, value),
  );
  const children = element.children.flatMap((child) =>
    typeof child !== 'string' && SHAPES.has(child.tag) ? [plain(child)] : [],
  );
  return { ...element, props: Object.fromEntries(props), children };
}

function staysInside(name: string, value: unknown): boolean {
  if (/href$/i.test(name)) return String(value).startsWith('#');
  return !/url\(/i.test(JSON.stringify(value));
}
