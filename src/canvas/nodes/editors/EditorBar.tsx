import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '@/kit/controls/Button';
import { BarNote, BarSeparator, BarText, FloatingBar, NodeToolbarButton } from '../toolbar/barPieces';
import type { ImageEditApi } from './editApi';
import styles from './stage.module.css';

interface EditorBarProps {
  api: ImageEditApi;
  title: string;
  /** Why there is nothing to save, while there isn't. */
  nothingToSave?: string | false;
  /** A warning about the result. */
  note?: string | false | null;
  lift?: number;
  children: ReactNode;
}

/** The common parts of all editors' bars: the way out, the title, and the button that saves. */
export function EditorBar({ api, title, nothingToSave, note, lift, children }: EditorBarProps) {
  return (
    <FloatingBar label={title} lift={lift}>
      <NodeToolbarButton icon={X} name="退出" onClick={api.cancel} />
      <BarText isTitle>{title}</BarText>
      <BarSeparator />
      {/* The controls rest while the picture is being saved: later changes would not be part of it. */}
      <div className={styles.controls} inert={api.saving}>
        {children}
      </div>
      <BarSeparator />
      <Button
        size="sm"
        loading={api.saving}
        disabled={api.saving || !api.sourceSize || Boolean(nothingToSave)}
        title={nothingToSave || undefined}
        onClick={api.save}
      >
        保存
      </Button>
      {note && <BarNote>{note}</BarNote>}
    </FloatingBar>
  );
}
