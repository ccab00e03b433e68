/*
 * Defines the app's icons as data: a default size, a colour role and a list of paths, which icon()
 * turns into a component once, when the module loads. Figure draws the parts in their order, so a
 * later one lies over an earlier one, and it prefers the caller's size, colour and stroke width to
 * the defaults. Coordinates count in a view box of 24 by 24 unless the icon names another box.
 * Where the drawing depends on a prop, the icon is a component of its own that picks the parts and
 * hands them to Figure.
 */
import { area, BOX_18, bent, circle, Figure, type IconProps, icon, line, rect, soft } from './figure';

export type { Icon, IconProps } from './figure';

/** What a row without a chevron leaves free, so that it lines up with the rows that have one. */
export const CHEVRON_SIZE = 15;

// How something was heard, and by which way it travels.

export const IconRadioWaves = icon({ size: 12, color: 'rf', strokeWidth: 3 }, [
  area(circle(12, 18, 2.4)),
  line('M7 13A7.5 7.5 0 0 1 17 13'),
  line('M3.5 9A12.5 12.5 0 0 1 20.5 9'),
]);

/**
 * The first two parts share one path. Figure makes its React keys of path and opacity, so their
 * opacities have to differ.
 */
export const IconCoverage = icon({ size: 18, color: 'neutral700' }, [
  area(circle(12, 12, 9.5), 0.18),
  { path: circle(12, 12, 9.5), width: 1.4, opacity: 0.55 },
  area(circle(12, 12, 5.6), 0.45),
  area(circle(12, 12, 2.4)),
]);

/**
 * A cubic curve stays short of its control points: set 2.67 off the centre, they give a meridian
 * that reaches three quarters as far, 2 units to either side.
 */
export const IconGlobe = icon({ size: 12, color: 'internet', strokeWidth: 2.6 }, [
  line(circle(12, 12, 8.5)),
  line('M3.5 12H20.5'),
  line('M12 3.5C14.67 3.5 14.67 20.5 12 20.5C9.33 20.5 9.33 3.5 12 3.5Z'),
]);

export const IconDigipeat = icon({ size: 13, color: 'text', strokeWidth: 2.4 }, [
  line('M5 16A7 7 0 0 1 19 16'),
  area(circle(5, 16, 1.8)),
  line('M13 13.5L16 16.5L19 13.5'),
]);

export const IconIgate = icon({ size: 18, color: 'neutral700' }, [
  area(circle(12, 10.5, 1.8)),
  line('M8.5 7.5A5 5 0 0 1 15.5 7.5'),
  line('M5.5 4.5A9.5 9.5 0 0 1 18.5 4.5'),
  line('M12 10.5V16'),
  line('M4 19.5H20M7.5 16.5L4 19.5L7.5 22.5M16.5 16.5L20 19.5L16.5 22.5'),
]);

/**
 * The arcs of a pair both run downwards, so the sweep flag is 0 on the left and 1 on the right to
 * make them bulge away from the mast.
 */
export const IconDigipeater = icon({ size: 18, color: 'neutral700' }, [
  area(circle(12, 10, 1.8)),
  line('M8.5 7A4.5 4.5 0 0 0 8.5 13M15.5 7A4.5 4.5 0 0 1 15.5 13'),
  line('M5.5 4A8.5 8.5 0 0 0 5.5 16M18.5 4A8.5 8.5 0 0 1 18.5 16'),
  line('M12 10V21M9 21H15'),
]);

/**
 * The hand goes 6 across and 6 up, which is 8.49 long, and so ends on the ring of 8.5.
 */
export const IconRadar = icon({ size: 18, color: 'neutral700' }, [
  line(circle(12, 12, 8.5)),
  line(circle(12, 12, 4)),
  line('M12 12L18 6'),
  area(circle(12, 12, 1.2)),
]);

// The places of the app.

export const IconMessages = icon({ size: 20, color: 'neutral700' }, [
  line('M5 3H19a2 2 0 0 1 2 2V15a2 2 0 0 1-2 2H7L3 21V5a2 2 0 0 1 2-2Z'),
]);

/**
 * The flap starts at 7, where the rounding of the corners ends: 5 + 2.
 */
export const IconMail = icon({ size: 20, color: 'neutral700' }, [line(rect(3, 5, 21, 19, 2)), line('M3 7L12 13L21 7')]);

/**
 * The folds stop a unit short of the lower edge at 17 and 20; half of the outline's default width
 * of 2 covers the rest.
 */
export const IconMap = icon({ size: 20, color: 'neutral700' }, [
  line('M3 5L9 3L15 6L21 4V18L15 20L9 17L3 19Z'),
  line('M9 3V16M15 6V19'),
]);

/**
 * What rect and circle return begins with an absolute M and ends with Z, so several shapes can be
 * joined into the path of one part.
 */
export const IconServices = icon({ size: 20, color: 'neutral700' }, [
  line(rect(3, 3, 10, 10) + rect(14, 3, 21, 10) + rect(3, 14, 10, 21) + rect(14, 14, 21, 21)),
]);

/**
 * The links end on the rims of the circles. From (12, 5) towards (5, 18.5), a radius of 2.5 comes
 * to 1.15 across and 2.22 down, hence (10.85, 7.22). Whoever moves a circle has to work these ends
 * out again.
 */
export const IconNets = icon({ size: 20, color: 'neutral700' }, [
  line(circle(12, 5, 2.5) + circle(5, 18.5, 2.5) + circle(19, 18.5, 2.5)),
  soft('M10.85 7.22L6.15 16.28M13.15 7.22L17.85 16.28M7.5 18.5H16.5'),
]);

export const IconPeople = icon({ size: 20, color: 'neutral700' }, [
  line(circle(9, 8, 3.2) + circle(17, 9, 2.5)),
  soft('M3.5 19C3.5 15.9 6 14 9 14S14.5 15.9 14.5 19M16 14.2C18.7 14.2 20.6 15.9 20.6 18.5'),
]);

export const IconHeard = icon({ size: 20, color: 'neutral700' }, [
  area(circle(4.5, 6, 1.7) + circle(4.5, 12, 1.7) + circle(4.5, 18, 1.7)),
  line('M9.5 6H21M9.5 12H21M9.5 18H21'),
]);

export const IconRadio = icon({ size: 20, color: 'neutral700' }, [
  line(rect(5.5, 6.5, 18.5, 22)),
  line('M8.5 6.5V2'),
  line(rect(8.5, 10, 15.5, 14.5)),
  line('M9 18.5H15'),
]);

export const IconPackets = icon({ size: 18, color: 'neutral700' }, [
  line('M4 6H7M10 6H20M4 12H7M10 12H20M4 18H7M10 18H16'),
]);

/**
 * The ends of the dial lie 7.8 to either side of the middle, so a radius of 9.6 puts its centre
 * 5.6 above them, at 13.4, where the needle and the hub sit.
 */
export const IconDashboard = icon({ size: 18, color: 'neutral700' }, [
  line('M4.2 19A9.6 9.6 0 1 1 19.8 19'),
  line('M12 13.4L16.2 8.6'),
  area(circle(12, 13.4, 1.8)),
]);

export const IconArchive = icon({ size: 18, color: 'neutral700' }, [
  line(rect(3, 4, 21, 8)),
  line('M5 8V20H19V8'),
  line('M10 13H14'),
]);

export const IconGrid = icon({ size: 18, color: 'neutral700' }, [
  line(rect(3, 3, 21, 21)),
  line('M9 3V21M15 3V21M3 9H21M3 15H21'),
  area(rect(9, 9, 15, 15)),
]);

/**
 * The coordinates describe a level satellite. Figure turns the parts one by one about the centre
 * of the box, so they need the same angle to stay joined.
 */
export const IconSatellite = icon({ size: 18, color: 'neutral700' }, [
  { path: rect(9.5, 9, 14.5, 15) + rect(2, 10, 7, 14) + rect(17, 10, 22, 14), turn: -45 },
  { path: 'M7 12H9.5M14.5 12H17', turn: -45 },
  { path: 'M12 9V6.5', turn: -45, roundEnds: true },
]);

/**
 * The outline of the sheet stays open at its lower right corner, which leaves room for two waves
 * about (15, 18).
 */
export const IconRadioFile = icon({ size: 18, color: 'neutral700' }, [
  soft('M13 21H5V3H12L16 7V13'),
  soft('M12 3V7H16'),
  soft('M16.77 16.23A2.5 2.5 0 0 1 16.77 19.77M19.24 13.76A6 6 0 0 1 19.24 22.24'),
]);

export const IconPicture = icon({ size: 18, color: 'neutral700' }, [
  line(rect(3, 4.5, 21, 19.5, 1.5)),
  bent('M3.5 17L9 11.5L13.5 16L16 13.5L20.5 18'),
  area(circle(16, 9, 1.6)),
]);

/** A line of no length whose round ends make it a dot. */
const dot = (x: number, y: number) => `M${x} ${y}h0.01`;

export const IconCw = icon({ size: 18, color: 'neutral700' }, [
  {
    path: `M4 7H8${dot(12, 7)}M16 7H20${dot(4, 12)}M8 12H12M16 12H20M4 17H10${dot(14, 17)}${dot(18, 17)}`,
    // A dot is as wide as its line, so the stroke sets its size too: the default of 2 gives dots
    // 2.6 across.
    width: (strokeWidth) => strokeWidth + 0.6,
    roundEnds: true,
  },
]);

export const IconTerminal = icon({ size: 18, color: 'neutral700' }, [
  line(rect(3, 4.5, 21, 19.5, 2)),
  soft('M7 9.5L10 12L7 14.5M12 15H17'),
]);

/**
 * The rings and the box from 5 to 59 share the centre (32, 32). The outer ring of 23 and half its
 * default line of 4.5 reach 25.25 of the 27 units up to the edge.
 */
export const IconOta = icon({ size: 18, color: 'neutral700', box: { x: 5, y: 5, width: 54, height: 54 } }, [
  area('M32 22L42 32L32 42L22 32Z'),
  {
    path: 'M43.31 20.69A16 16 0 0 1 43.31 43.31M20.69 20.69A16 16 0 0 0 20.69 43.31',
    width: otaWidth,
    roundEnds: true,
  },
  {
    path: 'M48.26 15.74A23 23 0 0 1 48.26 48.26M15.74 15.74A23 23 0 0 0 15.74 48.26',
    width: otaWidth,
    roundEnds: true,
    opacity: 0.5,
  },
]);

/** Keeps the lines of the larger view box as thick as those of a 24-unit icon. */
function otaWidth(strokeWidth: number): number {
  return (strokeWidth * 54) / 24;
}

export const IconComposer = icon({ size: 18, color: 'neutral700' }, [
  line('M3 6H15M3 11H11M3 16H8'),
  bent('M12.5 20.5L13.84 16.9L19.37 11.37L21.63 13.63L16.1 19.16ZM13.84 16.9L16.1 19.16'),
]);

/**
 * The bubble is left open between (15, 3) and (21, 12), where the pen lies.
 */
export const IconFeedback = icon({ size: 18, color: 'neutral700' }, [
  line('M15 3H6a2 2 0 0 0-2 2V18L8 14H19a2 2 0 0 0 2-2'),
  line('M14 9L21 2L23 4L16 11H14Z'),
]);

/**
 * gear() runs while the module loads, ahead of its own place in the text. That works because
 * function declarations are hoisted; a const arrow function would throw here.
 */
export const IconSettings = icon({ size: 18, color: 'neutral700', strokeWidth: 1.8 }, [
  bent(gear(8)),
  line(circle(12, 12, 3.1)),
]);

/** The outline of a gear whose first tooth points up: each tooth widens from a tip 3 wide to its root. */
function gear(teeth: number): string {
  const points = Array.from({ length: teeth }, (_, tooth) => {
    // Eight teeth stand 45 degrees apart. A root takes about 34 of them, so from 11 teeth on the
    // roots would overlap.
    const angle = (tooth * 2 * Math.PI) / teeth;
    // Goes "across" along the width of the tooth and "out" from the centre. As y grows downwards,
    // "out" is subtracted: the first tooth has its left tip at (12 - 1.5, 12 - 9.2) = (10.5, 2.8).
    const corner = (across: number, out: number) => {
      const x = 12 + across * Math.cos(angle) + out * Math.sin(angle);
      const y = 12 + across * Math.sin(angle) - out * Math.cos(angle);
      return `${x.toFixed(2)} ${y.toFixed(2)}`;
    };
    // Left root, left tip, right tip, right root: this order runs clockwise like the teeth, so the
    // line on to the next tooth forms the gap between them.
    return [corner(-1.8, 5.95), corner(-1.5, 9.2), corner(1.5, 9.2), corner(1.8, 5.95)].join('L');
  });
  return `M${points.join('L')}Z`;
}

// Devices and their screens.

export const IconPhone = icon({ size: 20, color: 'neutral700' }, [
  line(rect(6.5, 2.5, 17.5, 21.5, 2.5)),
  soft('M10.5 18H13.5'),
]);

export const IconPortrait = icon({ size: 18, color: 'neutral700' }, [line(rect(7, 3, 17, 21, 2)), soft('M11 17.5H13')]);

/**
 * This is IconPortrait after a quarter turn counterclockwise, which brings the bar from the foot
 * to the right; a change to one belongs in the other.
 */
export const IconLandscape = icon({ size: 18, color: 'neutral700' }, [
  line(rect(3, 7, 21, 17, 2)),
  soft('M17.5 11V13'),
]);

/**
 * The second arrow is the first after half a turn about (12, 12), so both coordinates are taken
 * from 24: (8.41, 4.3) becomes (15.59, 19.7).
 */
export const IconAutoRotate = icon({ size: 18, color: 'neutral700' }, [
  { path: rect(9, 6, 15, 18, 1.2), turn: 45 },
  soft('M3.5 12A8.5 8.5 0 0 1 8.41 4.3M5.2 3.9L8.41 4.3L7.6 7.4'),
  soft('M20.5 12A8.5 8.5 0 0 1 15.59 19.7M18.8 20.1L15.59 19.7L16.4 16.6'),
]);

// Arrows and small marks of controls.

const DRAWER = { size: 20, color: 'neutral700', strokeWidth: 2.4 } as const;
/**
 * Closed, the corner at 9 lies above the ends at 15 and the mark points up; open, it points down.
 */
const DRAWER_CLOSED = [soft('M6 15L12 9L18 15')];
const DRAWER_OPEN = [soft('M6 9L12 15L18 9')];

/**
 * icon() binds a component to one figure, so a mark with two states picks its parts here and keeps
 * "open" out of what Figure gets.
 */
export function IconDrawer({ open = false, ...props }: IconProps & { readonly open?: boolean }) {
  return <Figure {...props} defaults={DRAWER} parts={open ? DRAWER_OPEN : DRAWER_CLOSED} />;
}

/**
 * The circles look solid because half the line, 1.2, is more than their radius of 1. A stroke
 * below 2 would leave a hole in them.
 */
export const IconMore = icon({ size: 20, color: 'neutral700', strokeWidth: 2.4 }, [
  line(circle(5, 12, 1) + circle(12, 12, 1) + circle(19, 12, 1)),
]);

export const IconBack = icon({ size: 22, color: 'text', strokeWidth: 2.2 }, [line('M15 5L8 12L15 19')]);

export const IconChevron = icon({ size: CHEVRON_SIZE, color: 'neutral500', strokeWidth: 2.2 }, [
  line('M9 5L16 12L9 19'),
]);

/**
 * The size is the width, and the height follows the box: 18 wide gives 12 high.
 */
export const IconArrowRight = icon({ size: 18, color: 'text', box: { x: 0, y: 0, width: 18, height: 12 } }, [
  line('M0 6H14M11 2L15 6L11 10'),
]);

/**
 * On the box of 18 a stroke of 2 comes out a third thicker than on the box of 24 at the same size.
 */
export const IconArrowDown = icon({ size: 18, color: 'text', box: BOX_18 }, [line('M9 2V14M4 10L9 15L14 10')]);

export const IconExternal = icon({ size: 15, color: 'text', box: BOX_18 }, [
  line('M8 3H3V15H15V10'),
  line('M11 2H16V7M15.5 2.5L8 10'),
]);

export const IconSend = icon({ size: 22, color: 'onBrand', strokeWidth: 2.4 }, [line('M6 18L18 6M9 6H18V15')]);

export const IconPlus = icon({ size: 24, color: 'onBrand', strokeWidth: 2.4 }, [line('M12 5V19M5 12H19')]);

export const IconX = icon({ size: 16, color: 'text', strokeWidth: 3 }, [line('M6.5 6.5L17.5 17.5M17.5 6.5L6.5 17.5')]);

export const IconCheck = icon({ size: 13, color: 'text', strokeWidth: 2.6 }, [line('M5 12.5L9.5 17L19 7')]);

/**
 * The bar ends 8.2 from the centre, under the line of the ring, which covers 7.3 to 9.7 at the
 * default stroke and so hides the flat ends.
 */
export const IconRejected = icon({ size: 16, color: 'text', strokeWidth: 2.4 }, [
  line(circle(12, 12, 8.5)),
  line('M6.2 6.2L17.8 17.8'),
]);

export const IconClock = icon({ size: 18, color: 'neutral700' }, [line(circle(12, 12, 8.5)), soft('M12 7.5V12L15 14')]);

export const IconBell = icon({ size: 18, color: 'neutral700' }, [
  bent('M6 9.5a6 6 0 0 1 12 0C18 13.1 19 15.1 20.5 16.5H3.5C5 15.1 6 13.1 6 9.5Z'),
  soft('M10 20a2 2 0 0 0 4 0'),
]);

export const IconMute = icon({ size: 12, color: 'neutral700' }, [
  line('M3 9H6L11 5V19L6 15H3Z'),
  line('M13 9L18 15M18 9L13 15'),
]);

/**
 * Without "as const" the colour would widen to string, which the defaults of Figure don't accept.
 */
const STAR = { size: 18, color: 'brand500' } as const;
const STAR_OUTLINE = bent(
  'M12 3.2L14.76 8.8L20.8 9.7L16.47 14.05L17.4 20.1L12 17.3L6.6 20.1L7.53 14.05L3.2 9.7L9.24 8.8Z',
);
const STAR_PARTS = [STAR_OUTLINE];
/**
 * A filled part keeps its line, which an area would lose, so the star is equally large in both
 * states.
 */
const STAR_FILLED = [{ ...STAR_OUTLINE, filled: true }];

export function IconStar({ filled = false, ...props }: IconProps & { readonly filled?: boolean }) {
  return <Figure {...props} defaults={STAR} parts={filled ? STAR_FILLED : STAR_PARTS} />;
}

// What one can do.

export const IconTrash = icon({ size: 16, color: 'text' }, [
  line('M4 7H20M10 7V4.5H14V7'),
  line('M6.5 7L7.5 20H16.5L17.5 7'),
  line('M10 10.5V16.5M14 10.5V16.5'),
]);

/**
 * The handle starts 7.07 from the centre of the lens, so just on its rim of 7.
 */
export const IconSearch = icon({ size: 15, color: 'neutral600' }, [line(circle(11, 11, 7)), line('M16 16L20 20')]);

const EYE = [
  bent('M2 12C4.5 7.6 8 5 12 5S19.5 7.6 22 12C19.5 16.4 16 19 12 19S4.5 16.4 2 12Z'),
  line(circle(12, 12, 3)),
];

export const IconEye = icon({ size: 18, color: 'neutral600' }, EYE);

/**
 * The stroke comes last so that it is drawn over the eye.
 */
export const IconEyeOff = icon({ size: 18, color: 'neutral600' }, [...EYE, soft('M3 3L21 21')]);

export const IconTemplates = icon({ size: 18, color: 'neutral700' }, [
  line(rect(4, 4, 20, 20)),
  line('M8 9H16M8 13H13'),
]);

export const IconFilter = icon({ size: 18, color: 'neutral700' }, [line('M3 5H21L14 13V19L10 21V13Z')]);

/**
 * The large-arc flag sends the line the long way round, 313 degrees clockwise, and leaves the gap
 * at the upper right for the arrowhead.
 */
export const IconRefresh = icon({ size: 16, color: 'neutral700', strokeWidth: 2.2 }, [
  soft('M20 12A8 8 0 1 1 17.46 6.15'),
  soft('M20 4V9H15'),
]);

export const IconDownload = icon({ size: 18, color: 'neutral700' }, [
  line('M12 3V14M7.5 9.5L12 14L16.5 9.5'),
  line('M4 17V20H20V17'),
]);

export const IconShare = icon({ size: 18, color: 'neutral700' }, [
  line('M12 15V3.5M7.5 8L12 3.5L16.5 8'),
  line('M8 11H5V20.5H19V11H16'),
]);

// Pictures: where they come from and the tools to draw on them.

export const IconCamera = icon({ size: 18, color: 'neutral700' }, [
  bent('M3.5 8H7.3L9 5.5H15L16.7 8H20.5V19H3.5Z'),
  line(circle(12, 13.2, 3.3)),
]);

export const IconInbox = icon({ size: 18, color: 'neutral700' }, [
  bent('M6.5 5H17.5L20 13V19H4V13Z'),
  bent('M4 13H8.5L9.7 15.5H14.3L15.5 13H20'),
]);

export const IconCard = icon({ size: 18, color: 'neutral700' }, [
  line(rect(3.5, 5.5, 20.5, 18.5, 2)),
  line('M7.5 11H16.5M9.5 14.5H14.5'),
]);

export const IconMove = icon({ size: 18, color: 'neutral700' }, [
  line('M12 3V21M3 12H21'),
  bent('M9.5 5.5L12 3L14.5 5.5M9.5 18.5L12 21L14.5 18.5M5.5 9.5L3 12L5.5 14.5M18.5 9.5L21 12L18.5 14.5'),
]);

export const IconText = icon({ size: 18, color: 'neutral700', strokeWidth: 2.2 }, [
  bent('M5 6.5V4.5H19V6.5M12 4.5V19.5M9 19.5H15'),
]);

export const IconPen = icon({ size: 18, color: 'neutral700' }, [
  bent('M15.5 4.5L19.5 8.5L8.9 19.1L3.5 20.5L4.9 15.1ZM13 7L17 11'),
]);

export const IconMarker = icon({ size: 18, color: 'neutral700' }, [
  bent('M14 3.5L19 8.5L12 15.5L7 10.5Z'),
  bent('M7.5 11L4.5 15.5H10L11.5 15'),
  { path: 'M3.5 20.5H20.5', width: (strokeWidth) => strokeWidth + 1, roundEnds: true, opacity: 0.5 },
]);

export const IconBox = icon({ size: 18, color: 'neutral700' }, [area(rect(4, 6, 20, 18, 1.5))]);

export const IconUndo = icon({ size: 18, color: 'neutral700' }, [
  soft('M9 5L4.5 9.5L9 14'),
  soft('M4.5 9.5H14a5.5 5.5 0 0 1 0 11H11'),
]);

/**
 * IconUndo mirrored: x becomes 24 - x, and the sweep flag of the arc changes from 1 to 0 to keep
 * its bulge on the outside.
 */
export const IconRedo = icon({ size: 18, color: 'neutral700' }, [
  soft('M15 5L19.5 9.5L15 14'),
  soft('M19.5 9.5H10a5.5 5.5 0 0 0 0 11H13'),
]);

export const IconPlay = icon({ size: 18, color: 'neutral700' }, [area('M7 4.5V19.5L19.5 12Z')]);

export const IconStop = icon({ size: 18, color: 'neutral700' }, [area(rect(6, 6, 18, 18, 1.5))]);

// Help and warnings.

/** The dot of an "i" or "!" on the small view box, the same at every stroke width. */
const smallDot = (x: number, y: number) => ({ path: circle(x, y, 0.4), width: 1, filled: true });

/**
 * The dot is 1.8 across: its radius of 0.4 and half of its line of 1, on both sides.
 */
export const IconInfo = icon({ size: 18, color: 'text', box: BOX_18 }, [
  line(circle(9, 9, 7)),
  line('M9 8.5V12.5'),
  smallDot(9, 5.75),
]);

export const IconEmergency = icon({ size: 18, color: 'text', box: BOX_18 }, [
  bent('M9 2L16.5 15.5H1.5Z'),
  line('M9 7V10.5'),
  smallDot(9, 13),
]);

export const IconQuestion = icon({ size: 18, color: 'neutral700' }, [
  line(circle(12, 12, 9)),
  line('M9.1 9.2A3 3 0 0 1 14.9 10.2C14.9 12 12 12.4 12 14M12 16.2V17.8'),
]);

export const IconProblem = icon({ size: 18, color: 'neutral700' }, [
  line('M12 3.5L21.5 20H2.5Z'),
  line('M12 10V14.5M12 16.2V17.8'),
]);

export const IconIdea = icon({ size: 18, color: 'neutral700' }, [
  line('M9 16C9 14.2 6 12.9 6 9a6 6 0 0 1 12 0C18 12.9 15 14.2 15 16Z'),
  line('M9.5 19H14.5M10.5 21.5H13.5'),
]);

/**
 * Z draws the slanted edge from (18, 7) back to (14, 3), and the fold joins the same two points.
 */
export const IconFile = icon({ size: 18, color: 'neutral700' }, [
  line('M14 3H6V21H18V7Z'),
  line('M14 3V7H18M9 13H15M9 17H15'),
]);
