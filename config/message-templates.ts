/** A prepared text. A built-in one is stored by its id alone, so that its wording follows the language until edited. */
export interface MessageTemplate {
  readonly id: string;
  readonly group: string;
  readonly label?: string;
  readonly text?: string;
}

export interface TemplateGroup {
  readonly id: string;
  readonly label?: string;
}
