import { type KeyboardEvent, useState } from 'react';
import { isComposingKey } from '@/kit/keys';

interface ProjectNameEditorProps {
  name: string;
  maxLength: number;
  className?: string;
  onCommit: (name: string) => void;
  onCancel: () => void;
}

/** Takes the place of a project's name while the user changes it. Leaving the field keeps the change. */
export function ProjectNameEditor({
  name,
  maxLength,
  className,
  onCommit,
  onCancel,
}: ProjectNameEditorProps) {
  const [draft, setDraft] = useState(name);
  const finish = () => {
    const wanted = draft.trim();
    if (wanted && wanted !== name) onCommit(wanted);
    else onCancel();
  };
  const handleKey = (event: KeyboardEvent<HTMLInputElement>) => {
    // Enter and Escape first serve the input method.
    if (isComposingKey(event)) return;
    if (event.key === 'Enter') finish();
    else if (event.key === 'Escape') onCancel();
  };
  return (
    <input
      className={className}
      aria-label="项目名称"
      maxLength={maxLength}
      value={draft}
      // biome-ignore lint/a11y/noAutofocus: the user has just asked to type here.
      autoFocus
      onFocus={event => event.target.select()}
      onChange={event => setDraft(event.target.value)}
      onBlur={finish}
      onKeyDown={handleKey}
    />
  );
}
