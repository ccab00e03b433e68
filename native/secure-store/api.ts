/**
 * What the user trusts the station with, such as a password: kept where nobody else gets at it, and apart from everything
 * that is logged, backed up or synchronised. A name holds letters, digits, ".", "-" and "_".
 */
export interface SecureStore {
  /** Null where nothing is kept under that name. */
  read(name: string): Promise<string | null>;
  write(name: string, secret: string): Promise<void>;
  delete(name: string): Promise<void>;
}
