import dbus, { type Message, type MessageBus } from 'dbus-next';

const NOTIFICATIONS = 'org.freedesktop.Notifications';
const NOTIFICATIONS_PATH = '/org/freedesktop/Notifications';
const BUS = 'org.freedesktop.DBus';
/** A desktop that hangs must not hold up the station's other notifications. */
const ANSWER_WITHIN_MS = 3000;
const CLICK = 'default';
const LET_DESKTOP_DECIDE = -1;
/** Where the station is in the applications menu, GNOME knows it by its entry, and only then gives it activation tokens. */
const HINTS = { 'desktop-entry': new dbus.Variant('s', 'quilvane') };

interface DesktopNotice {
  readonly title: string;
  readonly body: string;
  /** Comes back with the click. */
  readonly data: string;
}

/** The notifications of a Linux desktop. */
export class DesktopNotices {
  /** Of the last click. Wayland desktops let only what was started with it come to the front. */
  activationToken: string | null = null;
  private readonly onClick: (data: string) => void;
  private session: Promise<Session> | null = null;
  /** What goes with each notice on show, by the number that the desktop gave it. */
  private readonly shown = new Map<number, string>();

  constructor(onClick: (data: string) => void) {
    this.onClick = onClick;
  }

  async isAvailable(): Promise<boolean> {
    try {
      await this.open();
      return true;
    } catch {
      return false;
    }
  }

  async show({ title, body, data }: DesktopNotice): Promise<void> {
    const { bus, readsMarkup } = await this.open();
    const text = transmissible(body);
    // What other stations write must not become a link or a picture.
    const shown = readsMarkup ? escaped(text) : text;
    const parameters = ['Quilvane', 0, '', transmissible(title), shown, [CLICK, 'Open'], HINTS, LET_DESKTOP_DECIDE];
    try {
      const answer = await call(bus, NOTIFICATIONS, 'Notify', 'susssasa{sv}i', parameters);
      this.shown.set(answer?.body[0], data);
    } catch (error) {
      // The desktop may have been started again; the next notice looks for it anew.
      this.stop();
      throw error;
    }
  }

  stop(): void {
    this.session?.then(({ bus }) => bus.disconnect()).catch(() => {});
    this.session = null;
    this.shown.clear();
  }

  private open(): Promise<Session> {
    this.session ??= this.connect().catch((error: unknown) => {
      this.session = null;
      throw error;
    });
    return this.session;
  }

  private async connect(): Promise<Session> {
    if (process.platform !== 'linux') throw new Error('Only Linux desktops are asked to show notifications.');
    const bus = dbus.sessionBus();
    await new Promise<void>((connected, failed) => {
      bus.on('connect', connected);
      // Stays: an error that nobody listens to would end the host.
      bus.on('error', () => {
        this.session = null;
        failed(new Error('This computer has no desktop that shows notifications.'));
      });
    });
    bus.on('message', (message) => this.hear(message));
    const signals = `type='signal',interface='${NOTIFICATIONS}',path='${NOTIFICATIONS_PATH}'`;
    try {
      await call(bus, BUS, 'AddMatch', 's', [signals]);
      const answer = await call(bus, NOTIFICATIONS, 'GetCapabilities');
      return { bus, readsMarkup: answer?.body[0].includes('body-markup') };
    } catch (error) {
      bus.disconnect();
      throw error;
    }
  }

  private hear({ interface: inside, member, body }: Message): void {
    if (inside !== NOTIFICATIONS) return;
    const data = this.shown.get(body[0]);
    if (member === 'ActivationToken' && data !== undefined) this.activationToken = body[1];
    if (member === 'ActionInvoked' && data !== undefined) this.onClick(data);
    if (member === 'NotificationClosed') this.shown.delete(body[0]);
  }
}

interface Session {
  readonly bus: MessageBus;
  readonly readsMarkup: boolean;
}

async function call(
  bus: MessageBus,
  destination: string,
  member: string,
  signature = '',
  body: unknown[] = [],
): Promise<Message | null> {
  const path = destination === BUS ? '/org/freedesktop/DBus' : NOTIFICATIONS_PATH;
  let patience: ReturnType<typeof setTimeout> | undefined;
  const tooLate = new Promise<never>((_, fail) => {
    patience = setTimeout(() => fail(new Error('The desktop does not answer.')), ANSWER_WITHIN_MS);
  });
  try {
    const asked = bus.call(new dbus.Message({ destination, path, interface: destination, member, signature, body }));
    return await Promise.race([asked, tooLate]);
  } finally {
    clearTimeout(patience);
  }
}

/** The bus closes the connection of whoever sends it a zero character. */
function transmissible(text: string): string {
  return text.replaceAll('\0', '');
}

function escaped(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}
