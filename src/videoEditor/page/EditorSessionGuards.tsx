import { useEffect } from 'react';
import { useEditorActions, useKeyboardShortcuts } from '../actions/actionHooks';
import { useEditor } from '../core/hooks/useEditor';
import { useTimelineSettingsStore } from '../core/stores/timelineSettingsStore';
import { guardAgainstUnload } from './leaving';

/** Keeps actions, shortcuts, the magnet and the guard of the page's exit at work while a project is open. */
export function EditorSessionGuards() {
  const { command, save } = useEditor();
  const mainTrackMagnetEnabled = useTimelineSettingsStore(state => state.mainTrackMagnetEnabled);
  const linkageEnabled = useTimelineSettingsStore(state => state.linkageEnabled);

  useEditorActions();
  useKeyboardShortcuts();

  useEffect(() => {
    command.magnetOptions = { mainTrackMagnetEnabled, linkageEnabled };
  }, [command, mainTrackMagnetEnabled, linkageEnabled]);

  useEffect(() => guardAgainstUnload(save), [save]);

  return null;
}
