/** How something that the user did with the account ended. */
export interface AccountNote {
  readonly tone: 'ok' | 'error';
  readonly text: string;
}

export function errorNote(text: string): AccountNote {
  return { tone: 'error', text };
}

export function okNote(text: string): AccountNote {
  return { tone: 'ok', text };
}
