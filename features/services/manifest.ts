/** One APRS bot: where it is addressed and what it understands. */
export interface ServiceManifest {
  /**
   * Services are merged by this: one that arrives with an id already in the directory replaces the
   * holder in its place.
   */
  readonly id: string;
  readonly name: string;
  readonly callsign: string;
  readonly category: 'messaging' | 'gateway' | 'weather' | 'activation' | 'utility' | 'game';
  readonly description: string;
  readonly status: 'verified' | 'unverified';
  readonly commands: readonly ServiceCommand[];
  readonly website?: string;
  readonly author?: string;
  readonly notes?: string;
  /**
   * Shown below a command that has had no answer for REPLY_GRACE_MS.
   */
  readonly silenceHint?: string;
  /**
   * These count as addresses only for built-in services: addressesOf reads them from the built-in
   * entry, not from a manifest merged over it.
   */
  readonly aliases?: readonly string[];
}

export interface ServiceCommand {
  readonly id: string;
  /**
   * None of these may be the id of a command in the same service, or be listed twice within it.
   */
  readonly formerIds?: readonly string[];
  readonly label: string;
  readonly description: string;
  /**
   * Where this is absent, the status of the service holds.
   */
  readonly status?: 'verified' | 'unverified';
  readonly template: string;
  /**
   * Its slots must be declared in fields, just like those of template.
   */
  readonly machineTemplate?: string;
  readonly requiresRf?: boolean;
  readonly prefersInternet?: boolean;
  readonly fields: readonly ServiceField[];
  readonly requestAck?: boolean;
  readonly expectsReply?: boolean;
  readonly typicalReplySeconds?: number;
}

export interface ServiceField {
  readonly name: string;
  readonly label: string;
  readonly type:
    | 'text'
    | 'number'
    | 'callsign'
    | 'phone'
    | 'phoneOrName'
    | 'email'
    | 'select'
    | 'group'
    | 'frequency'
    | 'location';
  readonly required?: boolean;
  readonly placeholder?: string;
  readonly help?: string;
  readonly maxLength?: number;
  /**
   * A field of type "select" needs at least one.
   */
  readonly options?: readonly ServiceFieldOption[];
  readonly default?: string;
  readonly transform?: 'upper' | 'lower';
  readonly pattern?: string;
  readonly patternHelp?: string;
}

export interface ServiceFieldOption {
  /** What is sent. */
  readonly value: string;
  readonly label: string;
}

/** What is wrong with a service, and where: "commands[0].fields[1]" is the second field of its first command. */
export interface ManifestIssue {
  readonly path: string;
  readonly message: string;
}
