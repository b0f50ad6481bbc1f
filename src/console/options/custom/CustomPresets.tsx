/*
 * Lists a module's custom presets as cards, each with corner actions to share, edit and delete.
 * Choosing and editing go up to the parent through onSelect and onEdit, while removal and sharing
 * ask for confirmation here first. When sharing is passed in, its review of a preset decides which
 * share action the card offers and which badge it wears.
 */
import { type LucideIcon, Pencil, Plus, RotateCw, Share2, Trash2 } from 'lucide-react';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { Badge, type BadgeStatus } from '@/kit/status/Badge';
import type { CustomOption } from '@/storage/presets/customOptions';
import { customOptionsManager } from '@/storage/services';
import dock from '../dock/dock.module.css';
import { PresetCard } from '../dock/PresetCard';
import { CornerActions } from '../panels/CornerActions';
import panel from '../panels/panel.module.css';
import type { PlazaWork } from '../plaza';
import { bumpCustomOptions } from '../sources/optionSources';
import styles from './custom.module.css';
import { draftOfPreset, emptyDraft, type PresetDraft } from './drafts';
import type { PresetSharing } from './usePresetSharing';

interface CustomPresetsProps {
  presets: readonly CustomOption[];
  selectedId: string;
  sharing?: PresetSharing;
  onSelect(id: string): void;
  /**
   * Takes a draft, so one callback serves both ways in: emptyDraft for a new preset and
   * draftOfPreset for an existing one.
   */
  onEdit(draft: PresetDraft): void;
}

/**
 * The sources are refreshed only after the removal is done, so they no longer find the preset. A
 * console choice that pointed to it is then dropped as stale.
 */
async function askToRemove({ id, name }: CustomOption) {
  const question = { title: '删除自定义预设', message: `确定删除「${name}」吗？`, confirmLabel: '删除' };
  if (!(await confirmDialog(question))) return;
  await customOptionsManager.remove(id);
  await bumpCustomOptions();
}

/**
 * The confirm button repeats the label of the action that was clicked, so a first share and a
 * renewed one read differently. Declining ends here and shares nothing.
 */
export async function askToShare(preset: CustomOption, confirmLabel: string, sharing: PresetSharing) {
  const message = '名称、提示词和封面会公开，任何人都能免费使用';
  if (await confirmDialog({ title: `分享「${preset.name}」`, message, confirmLabel }))
    await sharing.share(preset);
}

/** The user's own presets of one module. */
export function CustomPresets({ presets, selectedId, sharing, onSelect, onEdit }: CustomPresetsProps) {
  return (
    <>
      <div className={dock.cards}>
        <button type="button" className={`${panel.add} ${styles.add}`} onClick={() => onEdit(emptyDraft)}>
          <Plus size={14} aria-hidden />
          新建自定义
        </button>
        {presets.map(preset => {
          const { id, name, description, prompt, coverUrl } = preset;
          // Undefined when there is no sharing or the preset has no review; the card then has no
          // badge.
          const review = sharing?.reviewOf(preset);
          // Builds a share action, or undefined when sharing is absent, so the list of actions may
          // hold empty entries. The busy flag compares ids, which marks just the card being
          // shared.
          const handIn = (label: string, icon: LucideIcon) =>
            sharing && {
              ...{ label, icon, busy: sharing.sharingId === id },
              onClick: () => askToShare(preset, label, sharing),
            };
          // At most one share action appears: the first hand-in without a review, the renewed one
          // after a rejection. A pending or approved preset has neither, but can still be edited
          // and deleted.
          return (
            <CornerActions
              key={id}
              actions={[
                !review && handIn('分享到广场', Share2),
                review?.review_status === 'rejected' && handIn('重新提交审核', RotateCw),
                { label: '编辑', icon: Pencil, onClick: () => onEdit(draftOfPreset(preset)) },
                { label: '删除', icon: Trash2, onClick: () => askToRemove(preset) },
              ]}
            >
              <PresetCard
                name={name}
                description={description}
                prompt={prompt}
                imageUrl={coverUrl}
                active={id === selectedId}
                onClick={() => onSelect(id)}
              />
              {review && <ReviewBadge review={review} />}
            </CornerActions>
          );
        })}
      </div>
      {presets.length === 0 && <p className="cx-note">把常用的提示词存成预设，下次点一下就能用上</p>}
    </>
  );
}

/**
 * Turns the two statuses into a badge colour, a short label and a longer hint. For example, a
 * rejection with the reason '封面模糊' gives 'err', '已驳回' and '已驳回：封面模糊'.
 */
function describeReview({
  review_status,
  listing_status,
  reject_reason,
}: PlazaWork): [BadgeStatus, label: string, hint: string] {
  // Must come before the plain approved case, which would also match an unlisted work and call it
  // listed.
  if (review_status === 'approved' && listing_status === 'unlisted')
    return ['idle', '已撤下', '已通过 · 已从广场撤下'];
  if (review_status === 'approved') return ['ok', '已通过', '已通过 · 已上架'];
  if (review_status === 'rejected')
    return ['err', '已驳回', reject_reason ? `已驳回：${reject_reason}` : '已驳回'];
  // Every review status other than approved and rejected ends here and reads as pending.
  return ['warn', '审核中', '已提交广场审核，等待通过'];
}

/**
 * The badge has room for the label only; the hint, with any reason for a rejection, is in the
 * title shown on hover.
 */
function ReviewBadge({ review }: { review: PlazaWork }) {
  const [status, label, hint] = describeReview(review);
  return (
    <span className={styles.review} title={hint}>
      <Badge tone="status" status={status}>
        {label}
      </Badge>
    </span>
  );
}
