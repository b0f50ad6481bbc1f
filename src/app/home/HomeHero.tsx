/*
 * Draws the head of the home in one of two forms: a slim strip when folded, or the full title
 * beside a large viewfinder button. Both show the same slogan and offer a new project and the fold
 * switch. No state is kept here; the parent decides on the fold and the intro.
 */
import { ChevronDown, ChevronUp, Plus } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import styles from './hero.module.css';

const slogan = '你的 AI 片场已经就位，来点亮第一帧';

interface HomeHeroProps {
  folded: boolean;
  playIntro: boolean;
  onToggleFold: () => void;
  onNewProject: () => void;
}

/** The head of the home: who we are, and the way to a new project. */
export function HomeHero({ folded, playIntro, onToggleFold, onNewProject }: HomeHeroProps) {
  // The slim form carries no data-intro, so playIntro has no effect while folded.
  if (folded) {
    return (
      <section className={styles.slim}>
        <Button iconLeft={<Plus />} onClick={onNewProject}>
          创建新项目
        </Button>
        <p>{slogan}</p>
        <Button
          variant="ghost"
          size="sm"
          iconRight={<ChevronDown />}
          title="恢复大标题与「创建新项目」取景卡（记住选择）"
          onClick={onToggleFold}
        >
          展开首屏
        </Button>
      </section>
    );
  }
  // Undefined makes React leave the attribute out. A plain false would be written as the text
  // "false", and a style rule that only asks for the attribute would still match.
  return (
    <section className={styles.hero} data-intro={playIntro || undefined}>
      <div className={styles.words}>
        <p className={styles.eyebrow}>Corvane · Virtual Studio</p>
        <h1>Tavrel</h1>
        <p className={styles.slogan}>{slogan}</p>
        <Button
          variant="ghost"
          size="sm"
          className={styles.fold}
          iconRight={<ChevronUp />}
          title="收起大标题与创建卡，把首屏留给项目列表（可随时展开，记住选择）"
          onClick={onToggleFold}
        >
          收起首屏
        </Button>
      </div>
      <button type="button" className={styles.viewfinder} onClick={onNewProject}>
        <span className={styles.corners} aria-hidden />
        <span className={styles.shutter} aria-hidden>
          <Plus />
        </span>
        <strong>创建新项目</strong>
        <span>开启你的创作世界</span>
      </button>
    </section>
  );
}
