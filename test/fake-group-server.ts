/** The bot that carries groups. It answers each command as the real one does, in several messages where one is too short. */
export class FakeGroupServer {
  /** Members other than the station, by group. */
  readonly groups = new Map([
    ['HOTG', 412],
    ['HIKERS', 7],
    ['WXNET', 23],
  ]);
  /**
   * One set whoever asks, kept apart from the counts above; members() adds one for a group in
   * here, so HIKERS tells 7 before joining and 8 after.
   */
  private readonly joined = new Set<string>();

  answer(text: string, from: string): readonly string[] {
    const [command = '', group = ''] = text.toUpperCase().split(' ');
    const members = (name: string) => (this.groups.get(name) ?? 0) + (this.joined.has(name) ? 1 : 0);
    switch (command) {
      case 'J': {
        const isNew = !this.groups.has(group);
        if (isNew) this.groups.set(group, 0);
        // Comes before the answer is built, so that the number told includes the station.
        this.joined.add(group);
        return [
          `N:${group} ${isNew ? `Send D ${group} Description` : `Now Monitoring with ${members(group)} Members`}`,
        ];
      }
      case 'CQ':
        this.joined.add(group);
        // The sender has just joined and isn't counted as a receiver, so HOTG has 413 members and
        // the answer says 412.
        return [`N:${group} ${members(group) - 1} Messages Sent`];
      case 'U':
        this.joined.delete(group);
        return [`N:${group} Removed`];
      case 'L':
        return [`Member Of ${[...this.joined].map((name) => `${name}(${members(name)})`).join(' ')}`];
      case 'D':
        // Cut from the text as it was sent, which keeps its case: for 'D HIKERS Trails' that is
        // from index 9, past the command, the name and two spaces.
        if (group) return [`Group(${group}) Description(${text.slice(group.length + 3)})`];
        return [
          `HOTG(${members('HOTG')}) <#APRSThursday, all of Thursday> Own:KC1EST +`,
          `HIKERS(${members('HIKERS')}) <Trails, huts and summits> Own:N2CALL`,
          `WXNET(${members('WXNET')}) <Storm spotters of three counties> +`,
          `Own:${from} FOXHUNT(3) No Description SAILING(18) <Boats under way>`,
          'Also: TEST(1) CAMPERS(5)',
        ];
      default:
        return [];
    }
  }
}
