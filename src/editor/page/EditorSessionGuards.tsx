/*
 * Runs the editor's actions and shortcuts, passes the magnet and linkage settings on to the
 * commands, and asks before the page is left with unsaved edits. It renders nothing.
 */
import { useEffect } from 'react';
import { useEditorActions, useKeyboardShortcuts } from '../actions/actionHooks';
import { useEditor } from '../core/hooks/useEditor';
import { useTimelineSettingsStore } from '../core/stores/timelineSettingsStore';

/** What holds for as long as a project is open. */
export function EditorSessionGuards() {
  const { command, save } = useEditor();
  const mainTrackMagnetEnabled = useTimelineSettingsStore(state => state.mainTrackMagnetEnabled);
  const linkageEnabled = useTimelineSettingsStore(state => state.linkageEnabled);

  useEditorActions();
  useKeyboardShortcuts();

  // Runs again when either setting changes, so that commands don't go on with the old pair.
  useEffect(() => {
    command.magnetOptions = { mainTrackMagnetEnabled, linkageEnabled };
  }, [command, mainTrackMagnetEnabled, linkageEnabled]);

  useEffect(() => {
    function askFirst(event: BeforeUnloadEvent) {
      if (!save.getIsDirty()) return;
      // The studio's window lets a reload through without the question.
      save.flush().catch(() => {});
      // The handler can't wait for the save it has started, so the question comes whether or not
      // that succeeds.
      event.preventDefault();
      event.returnValue = '';
    }
    window.addEventListener('beforeunload', askFirst);
    return () => window.removeEventListener('beforeunload', askFirst);
  }, [save]);

  return null;
}
