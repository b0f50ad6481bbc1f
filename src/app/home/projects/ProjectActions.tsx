import { Cloud, Image, Pencil, Trash2 } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import styles from './item.module.css';
import type { ProjectItemProps } from './itemProps';

type ProjectActionsProps = ProjectItemProps & { className: string | undefined };

/** What can be done with a project, shown while the pointer or the focus is on its card or row. */
export function ProjectActions({ className, project, isCloudMenuOpen, handlers }: ProjectActionsProps) {
  const projectId = project.id;
  return (
    <div className={`${styles.actions} ${className}`}>
      <Button size="sm" className={styles.open} onClick={() => handlers.onOpen(projectId)}>
        打开
      </Button>
      {handlers.onOpenCloudMenu && (
        <IconButton
          label="云端同步"
          title="云端同步"
          size="sm"
          aria-haspopup="menu"
          aria-expanded={isCloudMenuOpen}
          onClick={event => handlers.onOpenCloudMenu?.(projectId, event.currentTarget)}
        >
          <Cloud />
        </IconButton>
      )}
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
