import { Redo2, Undo2 } from 'lucide-react';
import { useStore } from 'zustand';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { Tooltip } from '@/kit/overlays/Tooltip';
import type { TtsUndoHistory } from '../stores/speechDocument';

interface TtsUndoButtonsProps {
  history: TtsUndoHistory;
  variant?: 'icon' | 'tool';
  disabled?: boolean;
}

/** Undo and redo, with the names of the steps that they take back. */
export function TtsUndoButtons({ history, variant = 'icon', disabled = false }: TtsUndoButtonsProps) {
  const { canUndo, canRedo, undoLabel, redoLabel } = useStore(history.summary);
  const buttons = [
    { word: '撤销', label: undoLabel, can: canUndo, onClick: history.undo, icon: <Undo2 size={15} /> },
    { word: '重做', label: redoLabel, can: canRedo, onClick: history.redo, icon: <Redo2 size={15} /> },
  ];
  return buttons.map(({ word, label, can, onClick, icon }) => {
    const title = label ? `${word}：${label}` : word;
    const shared = { disabled: disabled || !can, onClick };
    return (
      <Tooltip key={word} content={title}>
        {variant === 'icon' ? (
          <IconButton {...shared} label={word}>
            {icon}
          </IconButton>
        ) : (
          <Button {...shared} variant="ghost" size="sm" aria-label={title}>
            {icon}
          </Button>
        )}
      </Tooltip>
    );
  });
}
