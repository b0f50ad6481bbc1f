import type { Diagnostic } from '../diagnostic';

declare module './api' {
  interface HostApi {
    getMainDiagnostic(): Promise<Diagnostic>;
  }
}
