/*
 * Edits the draft of a restyle: the description, the tags that can write it, and the model and
 * picture parameters. It holds no state of its own; the draft comes from the parent, and changes
 * go back as partial updates. The kinds in the draft decide which tag groups are offered. Tags can
 * rewrite the description only as long as it still equals the sentence they wrote last.
 */
import { Dices } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { CharCounter, TextArea } from '@/kit/controls/TextArea';
import { MediaTile } from '@/library/pane/MediaTile';
import type { AvatarRecord } from '../../records';
import { ModelChoice, PictureChoice } from '../dialog/StudioParams';
import { maxDescriptionLength, type StudioModel } from '../portraits/options';
import { PortraitPrice } from '../prices/PortraitPrice';
import { TagGroups } from '../vocabulary/TagGroups';
import { describeRestyle, pickRandomTags, restyleGroups } from '../vocabulary/tags';
import type { ChosenTags } from '../vocabulary/vocabulary';
import type { RestyleDraft } from './RestyleDialog';
import styles from './restyle.module.css';

interface RestyleLookProps {
  avatar: AvatarRecord;
  models: readonly StudioModel[];
  draft: RestyleDraft;
  onChange(changes: Partial<RestyleDraft>): void;
}

/** The new look in words, and the pictures that are to show it. */
export function RestyleLook({ avatar, models, draft, onChange }: RestyleLookProps) {
  const { kinds, description, written, chosen, params } = draft;
  // Both the tag list and the random pick draw on these groups, so they stay within the kinds that
  // were chosen.
  const groups = restyleGroups(kinds);

  // Sends the tags, the description and the remembered sentence in one change, so that the two
  // texts are equal afterwards and the next tag may rewrite them. The random button calls this
  // directly and thus replaces typed text too.
  function writeTags(tags: ChosenTags) {
    const sentence = describeRestyle(kinds, tags);
    onChange({ chosen: tags, description: sentence, written: sentence });
  }

  // After a random pick, description and written match, so another tag rewrites the sentence. Once
  // the user has edited the text they differ, and only chosen is updated. The check for an empty
  // written matters at the start: '' equals '', and without it the first tag would fill the
  // description.
  const choose = (tags: ChosenTags) =>
    written !== '' && description === written ? writeTags(tags) : onChange({ chosen: tags });
  const onParams = (changed: typeof params) => onChange({ params: changed });
  return (
    <div className={styles.look}>
      <div className={styles.words}>
        <span className={styles.thumbnail}>
          <MediaTile isPublic type="image" url={avatar.imageUrl} />
        </span>
        <TextArea
          rows={6}
          maxLength={maxDescriptionLength}
          aria-label="造型描述"
          placeholder="描述想要的造型，比如衣服的款式颜色、背景的地点与光线"
          value={description}
          onChange={text => onChange({ description: text })}
        />
        <div className="cx-ends">
          <Button
            variant="secondary"
            size="sm"
            iconLeft={<Dices />}
            onClick={() => writeTags(pickRandomTags({}, groups))}
          >
            随机试试
          </Button>
          <CharCounter count={description.length} max={maxDescriptionLength} />
        </div>
        <div className={styles.params}>
          <PortraitPrice models={models} params={params} hasReference hideLabel />
          <ModelChoice models={models} params={params} onChange={onParams} />
          <PictureChoice models={models} params={params} onChange={onParams} />
        </div>
      </div>
      <div className={styles.tags}>
        <TagGroups groups={groups} chosen={chosen} onChange={choose} />
      </div>
    </div>
  );
}
