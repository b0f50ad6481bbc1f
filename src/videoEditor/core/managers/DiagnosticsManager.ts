import type { EditorCore } from '../EditorCore';
import { Notifier } from '../notifier';

/** Something about the cut that keeps a feature from working. */
export interface EditorDiagnostic {
  id: string;
  /** The feature that it belongs to. */
  scope: string;
  severity: 'caution' | 'error';
  message: string;
  /** True while the problem is there. */
  check(editor: EditorCore): boolean;
}

export class DiagnosticsManager extends Notifier {
  private readonly diagnostics: EditorDiagnostic[] = [];

  constructor(private readonly editor: EditorCore) {
    super();
  }

  register(diagnostic: EditorDiagnostic): void {
    this.diagnostics.push(diagnostic);
    this.notify();
  }

  getActive({ scope }: { scope?: string } = {}): EditorDiagnostic[] {
    return this.diagnostics.filter(
      diagnostic => (scope === undefined || diagnostic.scope === scope) && diagnostic.check(this.editor),
    );
  }
}
