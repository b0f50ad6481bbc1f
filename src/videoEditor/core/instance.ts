import type { EditorCore } from './EditorCore';

/**
 * Holds the page's one core apart from its class. Commands need the core and the core's managers need the commands:
 * were the command base to import the class, a subclass could be evaluated before its base.
 */
export const editorInstance: { current: EditorCore | null } = { current: null };
