/** Each login begins with another check. */
const CHECKS = ['425', '139', '276'];
/**
 * Wrong answers allowed in a row; a right one restores the full number.
 */
const ATTEMPTS = 3;

interface HeldMail {
  readonly from: string;
  readonly subject: string;
  readonly body: string;
}

/** The gateway to Winlink as a station finds it over APRS: one mailbox behind a password. */
export class FakeWinlink {
  readonly password: string;
  readonly mailbox: readonly HeldMail[] = [
    {
      from: 'N2CALL',
      subject: 'Picnic',
      body: 'Bring the tent and the long ropes, please. We meet at the old mill at nine.',
    },
    { from: 'SMTP:sam@example.com', subject: 'Weather', body: 'Sunny until Friday.' },
  ];
  /** What was sent from here, line by line. */
  readonly sent: { readonly to: string; readonly subject: string; readonly lines: string[] }[] = [];
  private isLoggedIn = false;
  private logins = 0;
  private attempts = ATTEMPTS;
  private isAsking = false;
  private draft: { readonly to: string; readonly subject: string; readonly lines: string[] } | null = null;

  constructor(password = 'correct horse') {
    this.password = password;
  }

  /**
   * What a line means depends on the state, asked in this order: an answer to the login check, a
   * command that only brings up that check, a line of a draft, or a command. The command that met
   * the login prompt is not kept, so it has to be sent again afterwards.
   */
  answer(command: string, from: string): readonly string[] {
    if (this.isAsking) return this.check(command, from);
    if (!this.isLoggedIn) {
      this.isAsking = true;
      // A draft that was open when the login ended is dropped here.
      this.draft = null;
      return [`Login [${this.digits}]:`];
    }
    return this.draft ? this.write(this.draft, command) : this.run(command);
  }

  /** The login is over, as it is after two hours. */
  logOut(): void {
    this.isLoggedIn = false;
  }

  private get digits(): string {
    // `logins` counts successes only, so a wrong answer is followed by the same digits. The fourth
    // login begins the list again.
    return CHECKS[this.logins % CHECKS.length]!;
  }

  private check(answer: string, from: string): readonly string[] {
    const rest = [...answer];
    // Each digit is a place in the password, counted from 1. For 425 the answer must hold its
    // fourth, second and fifth characters, in any order among three others. Every match is taken
    // out of `rest`, so a character needed twice must be there twice. The check 139 needs a
    // password of at least nine characters.
    const isRight = [...this.digits].every((digit) => {
      const place = rest.indexOf(this.password[Number(digit) - 1] ?? '');
      return place >= 0 && rest.splice(place, 1).length === 1;
    });
    if (answer.length !== 6 || !isRight) {
      this.attempts--;
      // `isAsking` stays true here, so the next line is again taken as an answer. The first wrong
      // one leaves 2 attempts, the second 1, and the third ends the asking.
      if (this.attempts > 0) return [`Invalid login challenge response -- ${this.attempts} attempts remaining`];
      this.isAsking = false;
      return ['Too many login attempts -- try again later (~2H).'];
    }
    this.isAsking = false;
    this.isLoggedIn = true;
    this.logins++;
    this.attempts = ATTEMPTS;
    return [`Hello ${from}. Login valid for ~2 hours`];
  }

  private write(draft: NonNullable<typeof this.draft>, line: string): readonly string[] {
    // Lines are gathered without a reply until one is exactly `/EX`.
    if (line !== '/EX') {
      draft.lines.push(line);
      return [];
    }
    this.draft = null;
    this.sent.push(draft);
    return [`Message sent to: ${draft.to}`];
  }

  private run(command: string): readonly string[] {
    const { mailbox } = this;
    const [word = '', to = '', ...text] = command.split(' ');
    // Taken from the second character before the command is known: `R2` gives index 1. For `R0` or
    // a command without a digit there it is undefined.
    const mail = mailbox[Number(command[1]) - 1];
    if (command === 'L') {
      // The number in front is the one that R, K and Y take.
      return mailbox.map(({ subject, body }, i) => `${i + 1}) 05/04/2026 18:3${i}:00 ${subject} ${body.length} bytes`);
    }
    if (command === 'B') {
      this.isLoggedIn = false;
      return ['Log off successful'];
    }
    if (/^R[0-9]$/.test(command)) {
      return mail ? inMessages(`${mail.subject} Fm:${mail.from} Msg:${mail.body}`) : ['Invalid message number'];
    }
    // The mailbox stays as it is, so the other numbers don't shift.
    if (/^K[0-9]$/.test(command)) return [mail ? `Message ${command[1]} Deleted` : 'Invalid message number'];
    if (/^G[0-9]?$/.test(command)) {
      return ['N1GW-10 FN42 4 miles 45 deg, 145.050 1200b', 'N2GW-10 FN41 12 miles -90 deg, 223.500 1200b'].map(
        (gateway) => `Gateway: ${gateway}`,
      );
    }
    if (word === 'SMS') {
      // Unlike SP, this is complete in one line and opens no draft.
      this.sent.push({ to, subject: '', lines: [text.join(' ')] });
      return [`Message sent to: ${to}`];
    }
    if (word === 'SP') {
      this.draft = { to, subject: text.join(' '), lines: [] };
      return [`New message to: ${to}. Send /EX when complete.`];
    }
    // A number without a mail falls through to the unknown request.
    if (/^Y[0-9]$/.test(command) && mail) {
      this.draft = { to: mail.from, subject: `Re: ${mail.subject}`, lines: [] };
      return [`Reply to: ${mail.from} Send /EX when done.`];
    }
    return ['Unknown request. Send ? for help'];
  }
}

function inMessages(text: string): readonly string[] {
  // Pieces of at most 67 characters: the first mail, 96 with its heading, comes as 67 and 29. The
  // `s` flag lets the dot take line breaks too, so none are lost. Empty text matches nothing and
  // gives no messages.
  return text.match(/.{1,67}/gs) ?? [];
}
