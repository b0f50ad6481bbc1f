import { Image, Pencil, Trash2 } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import styles from './item.module.css';
import type { ProjectHandlers } from './itemProps';

interface ProjectActionsProps {
  className: string | undefined;
  projectId: string;
  handlers: Pick<ProjectHandlers, 'onOpen' | 'onPickCover' | 'onRequestRename' | 'onRequestDelete'>;
}

/** What can be done with a project, shown while the pointer or the focus is on its card or row. */
export function ProjectActions({ className, projectId, handlers }: ProjectActionsProps) {
  return (
    <div className={`${styles.actions} ${className}`}>
      <Button size="sm" className={styles.open} onClick={() => handlers.onOpen(projectId)}>
        打开
      </Button>
      <IconButton
        label="设为封面"
        title="设为封面（钉住后不再自动更换）"
        size="sm"
        onClick={() => handlers.onPickCover(projectId)}
      >
        <Image />
      </IconButton>
      <IconButton label="重命名" title="重命名" size="sm" onClick={() => handlers.onRequestRename(projectId)}>
        <Pencil />
      </IconButton>
      <IconButton label="删除" title="删除" size="sm" onClick={() => handlers.onRequestDelete(projectId)}>
        <Trash2 />
      </IconButton>
    </div>
  );
}
