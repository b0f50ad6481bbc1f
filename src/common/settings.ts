/**
 * The keys of the page's settings store. They stand in what users have stored, so a value never changes.
 * Secrets have no place here: they are entries of the credential store (`credentialNames`).
 */
export const settingsKeys = {
  announcementWidth: 'orvex_announcement_width',
  readAnnouncements: 'orvex_read_announcements',
  accountId: 'tavrel_account_id',
  accountSwitch: 'orvex_account_switch',
  agentCanvasAllowed: 'tq_qel_canvas_allowed',
  agentDocked: 'orvex_qel_sprite_docked',
  agentPosition: 'orvex_qel_sprite_pos',
  agentRiskAccepted: 'orvex_qel_risk_accepted',
  agentWidth: 'orvex_qel_width',
  assistantsMigrated: 'orvex_custom_assistants_migrated',
  arkModeration: 'orvex_ark_moderation',
  arkPortraitAssets: 'orvex_ark_portrait_assets',
  arkUnmoderatedModels: 'orvex_ark_unmoderated_models',
  assetCategories: 'orvex_asset_categories',
  assetFolders: 'orvex_asset_folders',
  assetLibraryPane: 'orvex_asset_library_pane',
  autoLogin: 'corvane_auto_login',
  autoLoginHeld: 'corvane_auto_login_held',
  /** Where earlier versions kept the digital humans, and whether they had moved them. */
  avatarLibrary: 'orvex_avatar_library',
  avatarLibraryMigrated: 'orvex_avatar_library_migrated',
  /** Of earlier versions, as `missedWrites`: see projects/work/earlierJournal.ts. */
  awayTasks: 'orvex_away_tasks',
  balance: 'tavrel_balance',
  balanceTime: 'tavrel_balance_timestamp',
  browserOwner: 'corvane_browser_owner',
  cameraSettings: 'orvex_camera_settings',
  canvasControlsCollapsed: 'orvex_canvas_controls_collapsed',
  canvasControlsOffset: 'orvex_canvas_controls_offset',
  canvasMarqueeModifier: 'orvex_canvas_marquee_modifier',
  canvasMiniMap: 'orvex_canvas_minimap',
  canvasQuality: 'orvex_canvas_quality',
  canvasShortcuts: 'orvex_canvas_shortcuts',
  canvasSnapToGrid: 'orvex_canvas_snap_to_grid',
  chatAssistants: 'orvex_custom_assistants',
  chatDraft: 'orvex_chat_draft',
  chatMaxTokens: 'orvex_chat_max_tokens',
  chatMigrated: 'orvex_chat_migrated_to_files',
  chatModel: 'orvex_chat_model',
  chatTabTop: 'orvex_chat_tab_top',
  chatTemperature: 'orvex_chat_temperature',
  chatTemplates: 'orvex_custom_templates',
  chatWidth: 'orvex_chat_width',
  comicConfig: 'orvex_comic_config',
  consoleDock: 'orvex_console_dock',
  consoleDockWidth: 'orvex_console_dock_width',
  consoleLastModels: 'orvex_console_last_models',
  consoleLock: 'orvex_console_lock',
  consoleScale: 'orvex_console_scale',
  conversations: 'orvex_chat_conversations',
  credits: 'vyr_credits',
  creditsCache: 'tavrel_credits_cache',
  creditsCacheTime: 'tavrel_credits_cache_time',
  creditsTime: 'vyr_credits_timestamp',
  currentApiProvider: 'current_api_provider',
  cutCurvePresets: 'curve-presets',
  cutDraftRoot: 'lumaro.jianyingDraftRoot',
  cutExportDestinations: 'lumaro.exportDestinations',
  cutKeybindings: 'lumaro-keybindings',
  cutPanelSizes: 'panel-sizes',
  cutPreviewSettings: 'preview-settings',
  cutStickers: 'stickers-settings',
  customOptions: 'orvex_custom_options',
  customThemes: 'orvex_custom_themes',
  deletedProjects: 'orvex_projects_deleted',
  directorModels: 'vantry-3d-director-local-model-library',
  diskBackfill: 'orvex_disk_backfill',
  diskBackfillAttempts: 'orvex_disk_backfill_attempts',
  dockPanelExpanded: 'orvex_dock_panel_expanded',
  dockPresetRows: 'orvex_dock_presets_rows',
  drawerWidthHint: 'orvex_drawer_width_hint',
  emotionConfig: 'orvex_emotion_config',
  fallbackMode: 'orvex_use_fallback',
  featureConfigs: 'corvane_feature_configs',
  filmFilter: 'orvex_film_filter',
  foldStripLayout: 'orvex_fold_strip_layout',
  fontScale: 'orvex_font_scale',
  forceReset: 'orvexa_force_reset',
  hiddenModelIds: 'orvex_hidden_model_ids',
  homeFolded: 'orvex_home_hero_folded',
  homeSort: 'orvex_home_sort',
  homeView: 'orvex_home_view',
  imageModelSettings: 'orvex_image_model_settings',
  installId: 'orvex_install_id',
  incidentDedup: 'tavrel_incident_dedup',
  incidentOutbox: 'tavrel_incident_outbox',
  jankSummary: 'tavrel_jank_summary',
  keepLogin: 'corvane_keep_login',
  klingCustomVoices: 'orvex_kling_custom_voices',
  imageToolModel: 'orvex_image_tool_model',
  lastOwner: 'orvex_last_owner',
  login: 'corvane_auth',
  layerSplitModel: 'orvex_layer_split_model',
  layerSplitSize: 'orvex_layer_split_size',
  localRecipes: 'orvex_local_recipes',
  mentionLayout: 'orvex_mention_layout',
  missedWrites: 'orvex_missed_writes',
  modelDurations: 'orvex_model_durations',
  modelSettingsSchema: 'corvane_bottom_bar_settings_schema',
  musicDraft: 'orvex_music_draft',
  musicIntroSeen: 'orvex_music_intro_seen',
  musicLastPlayed: 'orvex_music_last_played',
  musicPlayMode: 'orvex_music_play_mode',
  musicVolume: 'orvex_music_volume',
  myVoices: 'tts_my_voices',
  nodeToolbarPrefs: 'orvex_node_toolbar_prefs',
  overseasStorage: 'orvex_overseas_storage',
  paramPresets: 'orvex_param_presets',
  paramSettings: 'orvex_param_settings',
  parloEndpoint: 'parlo_api_endpoint',
  parloKeySource: 'parlo_key_source',
  parloSavedTokenId: 'parlo_saved_token_id',
  parloSetupDismissed: 'parlo_setup_dismissed',
  parloTokenList: 'parlo_token_list',
  plazaCategoriesOpen: 'orvex_plaza_categories_open',
  plazaDensity: 'orvex_plaza_density',
  plazaExpandedCategories: 'orvex_plaza_expanded_categories',
  plazaMuted: 'mkt.plaza.muted',
  plazaRulesFolded: 'orvex_plaza_rules_folded',
  prefixSuffix: 'orvex_prefix_suffix_settings',
  prefixSuffixPresets: 'orvex_prefix_suffix_presets',
  priceTable: 'corvane_frame_price',
  projectsIndex: 'orvex_projects_index',
  promptFocusWidth: 'orvex_prompt_focus_width',
  promptLibrary: 'orvex_prompt_library',
  promptPanelFullInsert: 'orvex_promptlib_full_insert',
  promptPanelPosition: 'orvex_promptlib_panel_position',
  promptPanelSizes: 'orvex_promptlib_panel_sizes',
  promptPanelTab: 'orvex_promptlib_tab_top',
  promptPanelWide: 'orvex_promptlib_panel_wide',
  promptReverseOptions: 'orvex_prompt_reverse_options',
  recipeCategories: 'orvex_recipe_categories',
  recipeFolders: 'orvex_recipe_folders',
  recipes: 'orvex_asset_recipes',
  rememberedUsername: 'corvane_remember_username',
  retouchImageSize: 'image_editor_retouch_image_size',
  retouchModel: 'image_editor_retouch_model',
  retouchTextModel: 'image_editor_retouch_text_model',
  rebateOutbox: 'tavrel_rebate_outbox',
  settledTasks: 'tavrel_settled_tasks',
  speechTemplateBannerDismissed: 'tts_template_banner_dismissed',
  spendOutbox: 'tavrel_spend_outbox',
  storageSettings: 'corvane_settings',
  style: 'orvex_style',
  tavrelEndpoint: 'tavrel_api_endpoint',
  tavrelKeyMode: 'tavrel_token_input_mode',
  telemetryOutbox: 'tavrel_telemetry_outbox',
  textModelChoices: 'orvex_text_model_choices',
  kouboUserPresets: 'koubo_user_presets',
  theme: 'orvex_theme',
  toolbarSettings: 'orvex_toolbar_settings',
  translatedRunDismissed: 'corvane_translated_notice_version',
  trashedProjects: 'orvex_projects_trashed',
  updateSettled: 'orvex_update_settled',
  uploadCache: 'orvex_upload_cache',
  videoModelSettings: 'orvex_video_model_settings',
  viewMode: 'orvex_view_mode',
  voiceCatalog: 'orvex_voice_catalog',
  voiceFavorites: 'tts_voice_favorites',
  voicePresets: 'tts_voice_presets',
  volcengineEndpoint: 'volcengine_api_endpoint',
  watchedTutorials: 'orvex_watched_tutorials',
  workbenchScale: 'corvane_workbench_scale',
  workbenchSize: 'corvane_workbench_size',
} as const;

export type SettingsKey = (typeof settingsKeys)[keyof typeof settingsKeys];

/** Families of keys, each followed by an id. No other key may begin like one of them. */
export const settingsPrefixes = {
  /** Where on its canvas a project was left. */
  canvasViewport: 'orvex_canvas_viewport_',
  /** What was composed in a project's console and not sent. */
  consoleDraft: 'orvex_console_draft_',
  /** Scenes of the director desk that belong to no node. */
  directorScene: 'vantry-3d-director-desk-demo',
  /** The cut that this browser and a project last had in common. */
  knownCut: 'orvex_known_cut_',
  /** Media of earlier versions, while the page's database is damaged. */
  medium: 'orvex_media_',
  /** Project bodies, while the page's database is damaged. */
  project: 'orvex_project_',
  /** Projects whose local copy the cloud doesn't hold yet. */
  unsyncedProject: 'orvex_unsynced_',
} as const;

/** Entries of the system's credential store. */
export const credentialNames = {
  alibabaKey: 'alibabacloud_api_key',
  cookies: 'corvane_cookies',
  gatewayKey: 'tavrel_api_key',
  jimengSession: 'jimeng_session_id',
  legacyManualKey: 'tavrel_manual_api_key',
  legacyTokenList: 'tavrel_token_list',
  loginToken: 'corvane_access_token',
  overseasStorageSecret: 'overseas_storage_secret',
  parloKey: 'parlo_api_key',
  rememberedPassword: 'corvane_remember_password',
  soraKey: 'sora_api_key',
  systemToken: 'tavrel_system_token',
  volcengineKey: 'volcengine_api_key',
} as const;

export type CredentialName = (typeof credentialNames)[keyof typeof credentialNames];

/** The stored text, or null: also when the store can't be read. */
export function readSetting(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** False when the store is full or switched off. */
export function writeSetting(key: string, value: string): boolean {
  try {
    localStorage.setItem(key, value);
    return true;
  } catch {
    return false;
  }
}

export function removeSetting(key: string): void {
  try {
    localStorage.removeItem(key);
  } catch {
    // A store that is switched off holds nothing to remove.
  }
}

/** Every stored key that begins with the prefix; none when the store can't be read. */
export function listSettings(prefix: string): string[] {
  try {
    const keys = Array.from({ length: localStorage.length }, (_, index) => localStorage.key(index) ?? '');
    return keys.filter(key => key.startsWith(prefix));
  } catch {
    return [];
  }
}

/** Hears when another window has written or removed the setting. Answers how to stop. */
export function onSettingChangedElsewhere(key: string, listener: () => void): () => void {
  const follow = (event: StorageEvent) => (event.key === null || event.key === key) && listener();
  globalThis.addEventListener?.('storage', follow);
  return () => globalThis.removeEventListener?.('storage', follow);
}

/** A stored JSON value that passes the test, else the fall-back. */
export function readJsonSetting<Value>(
  key: string,
  isValue: (value: unknown) => value is Value,
  fallback: Value,
): Value {
  try {
    const value: unknown = JSON.parse(readSetting(key) ?? 'null');
    return isValue(value) ? value : fallback;
  } catch {
    return fallback;
  }
}

export function writeJsonSetting(key: string, value: unknown): boolean {
  return writeSetting(key, JSON.stringify(value));
}
