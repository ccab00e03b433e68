import type { Snapshot } from '../../seam/service';
import type { WinlinkJob } from './winlink-job';

export interface OutgoingMail {
  /** A callsign, an e-mail address, or a name that Winlink knows for one. */
  readonly address: string;
  readonly subject: string;
  readonly body: string;
}

/** What the station does at Winlink by itself. */
export interface WinlinkRun {
  /** The current one, or the last until it is dismissed. */
  readonly job: WinlinkJob | null;
  /** When the last job ended, or the station began. */
  readonly idleSince: number;
  /** Whether the station can answer the login check for its callsign. One that Winlink has refused isn't used again. */
  readonly password: 'none' | 'saved' | 'refused';
  /** A password is saved as soon as Winlink has accepted it. */
  readonly savePending: boolean;
}

/** Mail through the Winlink bot. The station logs in, sends and files mail with or without a window. */
export interface WinlinkService {
  readonly run: Snapshot<WinlinkRun>;
  /** Saves a password once Winlink has accepted the next answer; null for none. */
  rememberOnHello(password: string | null): Promise<void>;
  savePassword(password: string): Promise<void>;
  forgetPassword(): Promise<void>;
  /** False while another job runs. Its mail is kept in the conversation with whom it goes to. */
  startJob(job: WinlinkJob, mail?: OutgoingMail): Promise<boolean>;
  stopJob(): Promise<void>;
  dismissJob(): Promise<void>;
  /** Null when the mail is on its way, or why it isn't: the directory can't write it, another one is, or in words. */
  sendMail(mail: OutgoingMail): Promise<'unavailable' | 'busy' | (string & {}) | null>;
}
