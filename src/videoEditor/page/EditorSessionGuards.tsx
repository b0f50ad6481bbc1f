import { useEffect } from 'react';
import { useEditorActions, useKeyboardShortcuts } from '../actions/actionHooks';
import { useEditor } from '../core/hooks/useEditor';
import { guardAgainstUnload } from './leaving';

/** Keeps actions, shortcuts and the guard of the page's exit at work while a project is open. */
export function EditorSessionGuards() {
  const { save } = useEditor();
  useEditorActions();
  useKeyboardShortcuts();

  useEffect(() => guardAgainstUnload(save), [save]);

  return null;
}
