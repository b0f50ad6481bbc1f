import { Undo2 } from 'lucide-react';
import { useEffect } from 'react';
import { useStore } from 'zustand';
import { listenToUndoKeys } from '@/canvas/model/history/undoKeys';
import { IconButton } from '@/kit/controls/IconButton';
import { Tooltip } from '@/kit/overlays/Tooltip';
import type { FieldHistory } from '../draft/composerDraft';
import type { TextFieldName } from '../draft/songDraft';

interface FieldUndoButtonProps {
  /** The field's name as the user reads it. */
  label: string;
  name: TextFieldName;
  history: FieldHistory;
}

/** Takes back the last change of a text field, and so do the usual keys in the field marked `data-song-field`. */
export function FieldUndoButton({ label, name, history }: FieldUndoButtonProps) {
  const canUndo = useStore(history.canUndo);
  useEffect(() => listenToUndoKeys(`[data-song-field="${name}"]`, history), [name, history]);
  return (
    <Tooltip content={`撤销${label}的修改`}>
      <IconButton size="sm" label={`撤销${label}的修改`} disabled={!canUndo} onClick={history.undo}>
        <Undo2 />
      </IconButton>
    </Tooltip>
  );
}
