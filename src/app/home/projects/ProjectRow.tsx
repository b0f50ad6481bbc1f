import { ProjectSyncBadge } from '../cloud/ProjectSyncBadge';
import item from './item.module.css';
import type { ProjectItemProps } from './itemProps';
import { ProjectActions } from './ProjectActions';
import { ProjectCover } from './ProjectCover';
import { ProjectItem, ProjectItemName } from './ProjectItem';
import styles from './row.module.css';

export function ProjectRow(props: ProjectItemProps) {
  const { project } = props;
  return (
    <ProjectItem {...props} className={styles.row}>
      <div className={styles.frame}>
        <ProjectCover projectId={project.id} thumbnail={project.thumbnail} />
      </div>
      <div className={styles.title}>
        <ProjectItemName {...props} />
        {project.sync && <ProjectSyncBadge view={project.sync} />}
      </div>
      <span className={item.fact}>{project.nodeCount} 节点</span>
      <span className={item.fact}>修改 {project.relativeTime}</span>
      <span className={item.fact}>{project.createdText && `创建 ${project.createdText}`}</span>
      <ProjectActions {...props} className={styles.actions} />
    </ProjectItem>
  );
}
