/** Each field is the id of an option, or empty. */
export interface CameraSettings {
  camera: string;
  lens: string;
  focalLength: string;
  lensType: string;
}

export interface PrefixSuffix {
  prefixPrompt: string;
  suffixPrompt: string;
}

/** A film filter, a style, a view mode or a camera part, as its list offers it. */
export interface PromptOption {
  id: string;
  name: string;
  description?: string;
}

type ById = Readonly<Record<string, string>>;

/** Tables of the options' prompt texts, shown names and marketplace templates, each by option id. */
export interface PromptTables {
  CAMERA_PROMPTS?: ById;
  LENS_PROMPTS?: ById;
  FOCAL_LENGTH_PROMPTS?: ById;
  LENS_TYPE_PROMPTS?: ById;
  FILM_FILTER_PROMPTS?: ById;
  STYLE_PROMPTS?: ById;
  VIEW_MODE_PROMPTS?: ById;
  FILM_FILTER_NAMES?: ById;
  STYLE_NAMES?: ById;
  VIEW_MODE_NAMES?: ById;
  FILM_FILTER_TEMPLATE_IDS?: ById;
  STYLE_TEMPLATE_IDS?: ById;
  VIEW_MODE_TEMPLATE_IDS?: ById;
  VIEW_MODES?: readonly PromptOption[];
}

/** The user's choices of style beside the typed prompt. */
export interface StyleChoices {
  cameraSettings?: Partial<CameraSettings>;
  filmFilter?: string;
  style?: string;
  /** "none" is no choice. */
  viewMode?: string;
  /** The prompt of the quick function; it takes the place of the view mode. */
  functionPrompt?: string;
  movementPrompt?: string;
}
