/*
 * Shows one recipe in a modal: it loads the chain on mounting, then shows either a summary of it
 * or a failure. One state, `loaded`, drives body and footer: while it is undefined there are
 * placeholders, a result with a chain offers copying and use, and a result with a message offers
 * deletion or another try. Using and deleting are the owner's work, reached through callbacks.
 */
import { ArrowRight } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { toast } from '@/kit/dialogs/toast';
import { Modal } from '@/kit/overlays/Modal';
import { Banner } from '@/kit/status/Banner';
import { writeClipboard } from '@/kit/writeClipboard';
import { type LoadedRecipe, loadRecipe } from './applyRecipe';
import { type ChainSummary, inputsLabel, summarizeChain } from './chainSummary';
import { RecipeCover } from './RecipeCover';
import styles from './recipes.module.css';
import type { Recipe, RecipeServices } from './records';

/**
 * A prompt of exactly 80 UTF-16 units stays whole in the flow; one of 81 is cut to 80 and gets an
 * ellipsis. The list of facts below the flow shows it uncut.
 */
const excerptLength = 80;

const copyPrompt = (prompt: string) =>
  writeClipboard(prompt).then(
    () => toast.success('已复制提示词'),
    () => toast.error('复制失败，请手动选择复制'),
  );

function Summary({ recipe, summary }: { recipe: Recipe; summary: ChainSummary }) {
  const { inputCount, modelName, aspectRatio } = summary;
  // This substitute is for display only. The copy button reads `summary.prompt` itself, which
  // stays empty and so disables the button.
  const prompt = summary.prompt || '（无提示词）';
  return (
    <>
      <h3 className={styles.heading}>工作流预览</h3>
      <div className={styles.flow}>
        <section>
          <h4>
            参考图<small>入参</small>
          </h4>
          {inputsLabel(inputCount)}
        </section>
        <ArrowRight size={16} />
        <section>
          <h4>{modelName ?? '生成'}</h4>
          {prompt.length > excerptLength ? `${prompt.slice(0, excerptLength)}…` : prompt}
        </section>
        <ArrowRight size={16} />
        <section>
          <h4>成品{aspectRatio && <small>{aspectRatio}</small>}</h4>
          <div className={styles.cover}>
            <RecipeCover recipe={recipe} />
          </div>
        </section>
      </div>
      <dl className={styles.facts}>
        <dt>配方名称</dt>
        <dd>{recipe.name}</dd>
        <dt>所需入参</dt>
        <dd className={styles.highlight}>{inputsLabel(inputCount)}</dd>
        <dt>提示词</dt>
        <dd>{prompt}</dd>
      </dl>
    </>
  );
}

interface RecipeDetailDialogProps {
  recipe: Recipe;
  services: RecipeServices;
  onUse(): void;
  onDelete(): void;
  onClose(): void;
}

/** For one recipe: its owner gives it the recipe's id as key. */
export function RecipeDetailDialog({ recipe, services, onUse, onDelete, onClose }: RecipeDetailDialogProps) {
  const [loaded, setLoaded] = useState<LoadedRecipe>();
  // The effect event sees the latest recipe and services without making them dependencies. A new
  // object for the same recipe, as can follow from marking it invalid, therefore does not start
  // another load.
  const load = useEffectEvent(() => loadRecipe(recipe, services).then(setLoaded));
  useEffect(() => {
    // Retrying works through this check: the button sets `loaded` back to undefined, which brings
    // back the placeholders and makes the effect load again.
    if (!loaded) void load();
  }, [loaded]);
  // At most one of `summary` and `failure` is set. While loading neither is, so the footer then
  // holds just the closing button.
  const summary = loaded && 'chain' in loaded ? summarizeChain(loaded.chain) : undefined;
  const failure = loaded && 'message' in loaded ? loaded : undefined;

  const footer = summary ? (
    <>
      <Button variant="secondary" disabled={!summary.prompt} onClick={() => copyPrompt(summary.prompt)}>
        复制提示词
      </Button>
      <Button variant="primary" onClick={onUse}>
        使用该配方
      </Button>
    </>
  ) : (
    <>
      <Button variant="secondary" onClick={onClose}>
        关闭
      </Button>
      {failure && (
        <Button
          variant={failure.gone ? 'danger' : 'primary'}
          onClick={failure.gone ? onDelete : () => setLoaded(undefined)}
        >
          {failure.gone ? '删除配方' : '重试'}
        </Button>
      )}
    </>
  );
  return (
    <Modal open sub width={680} title="配方详情" footer={footer} onClose={onClose}>
      {summary && <Summary recipe={recipe} summary={summary} />}
      {failure && <Banner variant={failure.gone ? 'err' : 'warn'}>{failure.message}</Banner>}
      {!loaded && (
        <div className={styles.waiting} aria-busy>
          <span />
          <span />
          <span />
        </div>
      )}
    </Modal>
  );
}
