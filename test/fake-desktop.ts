import dbus, { type Message, type MessageBus } from 'dbus-next';
import { DbusDaemon } from './dbus-daemon';

const NOTIFICATIONS = 'org.freedesktop.Notifications';

/** The notification service of a Linux desktop, on a bus of its own. */
export class FakeDesktop {
  readonly shown: { readonly title: string; readonly body: string }[] = [];
  private readonly daemon = new DbusDaemon();
  private bus: MessageBus | null = null;

  async start(): Promise<void> {
    await this.daemon.start();
    process.env.DBUS_SESSION_BUS_ADDRESS = this.daemon.address;
    await this.logIn();
  }

  async stop(): Promise<void> {
    await this.logOut();
    delete process.env.DBUS_SESSION_BUS_ADDRESS;
    this.daemon.stop();
  }

  /** The desktop offers notifications from now on. */
  async logIn(): Promise<void> {
    const bus = dbus.sessionBus();
    this.bus = bus;
    bus.addMethodHandler((message: Message) => {
      bus.send(dbus.Message.newMethodReturn(message, ...this.answer(message)));
      return true;
    });
    await bus.requestName(NOTIFICATIONS, 0);
  }

  async logOut(): Promise<void> {
    // A call that came after the end of the connection would have to be answered on it.
    await this.bus?.releaseName(NOTIFICATIONS);
    this.bus?.disconnect();
  }

  /** The user clicks the notification that was shown at this place. */
  click(place: number): void {
    this.tell('ActivationToken', 'us', [place + 1, `click-${place}`]);
    this.tell('ActionInvoked', 'us', [place + 1, 'default']);
    this.tell('NotificationClosed', 'uu', [place + 1, 2]);
  }

  private answer({ member, body }: Message): [signature: string, body: unknown[]] {
    if (member !== 'Notify') return ['as', [['actions', 'body-markup']]];
    this.shown.push({ title: body[3], body: body[4] });
    return ['u', [this.shown.length]];
  }

  private tell(member: string, signature: string, body: unknown[]): void {
    this.bus?.send(dbus.Message.newSignal('/org/freedesktop/Notifications', NOTIFICATIONS, member, signature, body));
  }
}
