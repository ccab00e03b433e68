interface Placed {
  readonly latitude: number | null;
  readonly longitude: number | null;
}

/** Packets tell a place to a hundredth of a minute: who stands closer together than that stands at one spot. */
const SPOTS_A_DEGREE = 6000;
const SPOTS_AROUND = 360 * SPOTS_A_DEGREE;

/** What is written at each spot: the first name of those that stand there, and how many more there are. */
export function spotNames<Mark extends Placed>(
  marks: readonly Mark[],
  nameOf: (mark: Mark) => string,
): ReadonlyMap<Mark, string> {
  const spots = new Map<number, { readonly first: Mark; more: number }>();
  for (const mark of marks) {
    const spot =
      Math.round(mark.latitude! * SPOTS_A_DEGREE) * SPOTS_AROUND + Math.round(mark.longitude! * SPOTS_A_DEGREE);
    const known = spots.get(spot);
    if (known) known.more++;
    else spots.set(spot, { first: mark, more: 0 });
  }
  const names = new Map<Mark, string>();
  for (const { first, more } of spots.values())
    names.set(first, more === 0 ? nameOf(first) : `${nameOf(first)} +${more}`);
  return names;
}
