/** What the user has begun on the page of their op. It waits there while they chase others. */
export interface OpDesk {
  /** END was pressed once. */
  readonly endArmed: boolean;
  readonly blast: string;
  /** The settled contact that shows all there is to it. */
  readonly openContact: string | null;
  readonly showsAllSettled: boolean;
  /** The call that the user answers with words of their own. */
  readonly writing: string | null;
  /** The words to go with a QSL, by the call that it answers, with their fill-ins as typed. */
  readonly qslTexts: ReadonlyMap<string, string>;
}

export const EMPTY_DESK: OpDesk = {
  endArmed: false,
  blast: '',
  openContact: null,
  showsAllSettled: false,
  writing: null,
  qslTexts: new Map(),
};

export type ChangeDesk = (change: Partial<OpDesk>) => void;
