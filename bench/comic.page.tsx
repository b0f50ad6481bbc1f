/*
 * Mounts a single controlled text area that keeps its text in React state, so a key press redraws
 * this small component and nothing of a comic project.
 */
import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { TextArea } from '@/kit/controls/TextArea';
import { startTheme } from '@/kit/theme/startTheme';

/** What `comic.bench.ts` compares a story's field with. */
function BareTextArea() {
  const [text, setText] = useState('');
  return (
    <TextArea
      aria-label="故事内容"
      value={text}
      onChange={setText}
      style={{ width: '100%', height: '80vh' }}
    />
  );
}

startTheme();
const root = document.getElementById('root');
if (root) createRoot(root).render(<BareTextArea />);
