export interface Question {
  readonly title: string;
  readonly body: string;
  readonly cancelText: string;
  readonly confirmText: string;
  readonly destructive?: boolean;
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
