import { useEffect } from 'react';
import { useEditor } from '../core/hooks/useEditor';
import { bindEditorActions } from './actionHandlers';
import { startKeyDispatcher } from './keyDispatcher';

export function useEditorActions(): void {
  const editor = useEditor();
  useEffect(() => bindEditorActions(editor), [editor]);
}

export function useKeyboardShortcuts(): void {
  useEffect(startKeyDispatcher, []);
}
