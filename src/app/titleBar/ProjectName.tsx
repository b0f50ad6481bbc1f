import { Pencil } from 'lucide-react';
import { useState } from 'react';
import { RenameField } from '@/kit/controls/RenameField';

interface ProjectNameProps {
  name: string;
  onRename?: (name: string) => void;
}

/** The open project's name; a click edits it where that is offered. */
export function ProjectName({ name, onRename }: ProjectNameProps) {
  const [isEditing, setEditing] = useState(false);
  const shown = name || '未命名项目';
  if (!onRename) return <span className="tb-name">{shown}</span>;
  if (!isEditing) {
    return (
      <button type="button" className="tb-name" title="点击重命名项目" onClick={() => setEditing(true)}>
        <span>{shown}</span>
        <Pencil size={11} aria-hidden />
      </button>
    );
  }
  return (
    <RenameField
      name={name}
      aria-label="项目名称"
      maxLength={60}
      className="tb-name-input"
      onRename={onRename}
      onClose={() => setEditing(false)}
    />
  );
}
