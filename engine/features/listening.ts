/** Picture and Morse reception keep the station running behind the screen. */
export interface AudioListening {
  sstvListening(): boolean;
  cwListening(): boolean;
  /** A picture is on the air. */
  sstvSending(): boolean;
  cwSending(): boolean;
  /** Ends both: a call for help, or its end, would wait behind them for minutes. */
  giveWayToEmergency(): void;
}
