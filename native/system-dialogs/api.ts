export interface Question {
  readonly title: string;
  readonly body: string;
  readonly cancelText: string;
  readonly confirmText: string;
  readonly destructive?: boolean;
  /** It comes by itself, perhaps while somebody types: no key may answer it before a button has been chosen. */
  readonly unasked?: boolean;
}

export interface Notice {
  readonly title: string;
  readonly body: string;
}

/** The system's own alerts. */
export interface SystemDialogs {
  /** True when confirmed; false when cancelled or dismissed. */
  confirm(question: Question): Promise<boolean>;
  notice(notice: Notice): void;
}
