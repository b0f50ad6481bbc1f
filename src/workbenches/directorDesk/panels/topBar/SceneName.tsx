import { useState } from 'react';
import { TextField } from '@/kit/controls/TextField';
import { toast } from '@/kit/dialogs/toast';
import { isComposingKey } from '@/kit/keys';
import { director, useDirectorStore } from '../../store/director';
import styles from './topBar.module.css';

/** The scene's name, to be typed over, and what the scene holds. */
export function SceneName() {
  const name = useDirectorStore(({ project }) => project.name || '未命名场景');
  const objectCount = useDirectorStore(({ project }) => project.objects.length);
  const cameraCount = useDirectorStore(({ project }) => project.cameras.length);
  const [typed, setTyped] = useState<string>();
  const rename = () => {
    setTyped(undefined);
    if (typed === undefined || typed === name) return;
    director.setSceneName(typed);
    toast.success(`场景已重命名：${typed}`);
  };
  return (
    <>
      <TextField
        aria-label="场景名称"
        className={styles.name}
        value={typed ?? name}
        onChange={setTyped}
        onBlur={rename}
        onKeyDown={event => {
          if (isComposingKey(event.nativeEvent)) return;
          if (event.key === 'Enter') event.currentTarget.blur();
          if (event.key !== 'Escape') return;
          event.stopPropagation();
          setTyped(undefined);
        }}
      />
      <span className={styles.counts}>
        {objectCount} 对象 · {cameraCount} 机位
      </span>
    </>
  );
}
