/** How the app's process ended lately, as the system remembers it. Android alone keeps such records. */
export interface ExitInfo {
  isSupported(): boolean;
  /** The recent exits, each with at most so many bytes of its trace. */
  getExitReasons(maxTraceBytes: number): Promise<readonly ExitRecord[]>;
  /** Leaves a text with the system, which puts it into the record of this process's end. False when it wasn't taken. */
  setStateSummary(text: string): boolean;
  getMemory(): ProcessMemory | null;
}

interface ProcessMemory {
  readonly nativeHeapBytes: number;
  readonly javaHeapBytes: number;
}

export interface ExitRecord {
  /** When the process ended. */
  readonly timestamp: number;
  readonly pid: number;
  /** The platform's number for the reason, and its name: "anr", "crash-native". */
  readonly reason: number;
  readonly reasonName: string;
  readonly description: string | null;
  readonly wasForeground: boolean;
  readonly importance: number;
  readonly status: number;
  /** Memory in kilobytes; 0 where the platform gives none. */
  readonly rssKb: number;
  readonly pssKb: number;
  readonly processName: string | null;
  /** "anr" for the threads of an app that stopped responding. */
  readonly traceKind: string | null;
  readonly trace: string | null;
  readonly traceTruncated: boolean;
  /** What the process left last with `setStateSummary`. */
  readonly stateSummary: string | null;
}
