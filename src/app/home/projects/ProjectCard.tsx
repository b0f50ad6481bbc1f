import { formatOriginalityPct } from '@/canvas/model/originality/ledger';
import { ProjectSyncBadge } from '../cloud/ProjectSyncBadge';
import styles from './card.module.css';
import item from './item.module.css';
import type { ProjectItemProps } from './itemProps';
import { ProjectActions } from './ProjectActions';
import { ProjectCover } from './ProjectCover';
import { ProjectItem, ProjectItemName } from './ProjectItem';

export function ProjectCard(props: ProjectItemProps) {
  const { project } = props;
  return (
    <ProjectItem {...props} className={styles.card}>
      <div className={styles.frame}>
        <ProjectCover projectId={project.id} thumbnail={project.thumbnail} />
        <div className={styles.badges}>
          <span>{project.nodeCount} 节点</span>
          {project.originalityPctBp !== undefined && (
            <span title="项目原创度：画布内生成占计入素材的比例">
              原创 {formatOriginalityPct(project.originalityPctBp)}
            </span>
          )}
        </div>
        <ProjectActions {...props} className={styles.actions} />
      </div>
      <div className={styles.caption}>
        <ProjectItemName {...props} />
        {project.sync && <ProjectSyncBadge view={project.sync} />}
        <span className={item.fact}>{project.relativeTime}</span>
      </div>
    </ProjectItem>
  );
}
