import { Plus } from 'lucide-react';
import type { CSSProperties } from 'react';
import type { HomeView } from '../homeSettings';
import type { ProjectCardView } from '../listing';
import card from './card.module.css';
import styles from './grid.module.css';
import item from './item.module.css';
import type { ProjectHandlers } from './itemProps';
import { ProjectCard } from './ProjectCard';
import { ProjectRow } from './ProjectRow';

interface ProjectGridProps {
  projects: readonly ProjectCardView[];
  view: HomeView;
  /** The items enter one after the other. */
  stagger: boolean;
  editingId: string | null;
  leavingId: string | null;
  cloudMenuId: string | null;
  handlers: ProjectHandlers;
  /** Left out while only a part of the projects is listed, or the way to a new one stands above. */
  onNewProject?: () => void;
}

const enterAfter = (index: number, longest: number) => Math.min(index * 40, longest);

/** The projects as cards or as rows. */
export function ProjectGrid({
  projects,
  view,
  stagger,
  editingId,
  leavingId,
  cloudMenuId,
  handlers,
  onNewProject,
}: ProjectGridProps) {
  const Item = view === 'grid' ? ProjectCard : ProjectRow;
  return (
    <ul className={view === 'grid' ? styles.grid : undefined} aria-label="项目">
      {projects.map((project, index) => (
        <Item
          key={project.id}
          project={project}
          isEditing={project.id === editingId}
          isLeaving={project.id === leavingId}
          isCloudMenuOpen={project.id === cloudMenuId}
          enterAfter={stagger ? enterAfter(index, 280) : undefined}
          handlers={handlers}
        />
      ))}
      {view === 'grid' && onNewProject && (
        <li
          className={item.item}
          data-motion={stagger ? 'enter' : undefined}
          style={{ '--enter-after': `${enterAfter(projects.length, 320)}ms` } as CSSProperties}
        >
          <button type="button" className={card.newCard} onClick={onNewProject}>
            <Plus size={22} aria-hidden />
            新建项目
          </button>
        </li>
      )}
    </ul>
  );
}
