import { Pencil } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';

interface ProjectNameProps {
  name: string;
  onRename?: (name: string) => void;
}

/** The open project's name; a click edits it where that is offered. */
export function ProjectName({ name, onRename }: ProjectNameProps) {
  const [draft, setDraft] = useState<string>();
  const shown = name || '未命名项目';
  if (!onRename) return <span className="tb-name">{shown}</span>;
  if (draft === undefined) {
    return (
      <button type="button" className="tb-name" title="点击重命名项目" onClick={() => setDraft(name)}>
        <span>{shown}</span>
        <Pencil size={11} aria-hidden />
      </button>
    );
  }

  const commit = () => {
    const wanted = draft.trim();
    setDraft(undefined);
    if (wanted && wanted !== name) onRename(wanted);
  };
  const handleKey = (event: KeyboardEvent<HTMLInputElement>) => {
    // Enter and Escape first serve the input method.
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Enter') commit();
    else if (event.key === 'Escape') setDraft(undefined);
  };
  return (
    <input
      className="tb-name-input"
      aria-label="项目名称"
      maxLength={60}
      value={draft}
      // biome-ignore lint/a11y/noAutofocus: the user has just asked to type here.
      autoFocus
      onFocus={event => event.target.select()}
      onChange={event => setDraft(event.target.value)}
      onBlur={commit}
      onKeyDown={handleKey}
    />
  );
}
