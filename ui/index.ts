/** What screens are made of. Files in this folder import each other directly, never from here. */

export type { LongListHandle, ScrollPosition } from '../native/long-list/api';
export { ActionIcon, ActionIconRow, CloseButton } from './action-icon';
export { AVATAR_GUTTER, AVATAR_SIZE, Avatar } from './avatar';
export { BackButton, goBack } from './back-button';
export { Callsign, type CallsignProps, ProvenanceBadge } from './callsign';
export { clipboardAvailable, copyText } from './clipboard';
export { Group, Panel, PanelDivider } from './containers';
export { CopyButton } from './copy-button';
export { type ConfirmOptions, confirmDialog, noticeDialog } from './dialogs';
export { appVersion, docsUrl } from './docs-url';
export { useDraft } from './draft';
export { EngineGate } from './engine-gate';
export { ExternalLabel } from './external-label';
export { openExternal } from './external-links';
export { FixedText } from './fixed-text';
export { type ClockFormatters, useClock, useUnits } from './formats';
export { ForumLink, openForum, useOpenForumLink } from './forum-link';
export { GoneChannels } from './gone-channels';
export {
  hapticHold,
  hapticSelect,
  hapticSuccess,
  hapticsAvailable,
  hapticTap,
  hapticWarning,
  setHapticsEnabled,
} from './haptics';
export { HighlightFrame } from './highlight-frame';
export * from './icons';
export { InfoTip } from './info-tip';
export { KindTag } from './kind-tag';
export { useLaidOutSize } from './laid-out-size';
export { LearnMore } from './learn-more';
export { type LiftReactions, LiftTouch } from './lift-touch';
export { LongList, UnderHead, useLowWindow } from './long-list';
export { MarkedText } from './marked-text';
export { motionOn, useMotion, useSystemReducesMotion } from './motion';
export { MotionSetting } from './motion-setting';
export { NameForm } from './name-form';
export {
  useAside,
  useAsideRoom,
  useAsideShown,
  useFullBleed,
  useListPane,
  useSplitLayout,
} from './navigation/frame';
export { LeadHome } from './navigation/lead-home';
export { NothingSelected } from './navigation/nothing-selected';
export { useOpenTab, useShowOnMap } from './navigation/open-tab';
export { pushRow, type RowSelection, routeParam, rowSelection, useRowOpener } from './navigation/rows';
export type { PaneSection } from './navigation/sections';
export { type MapBack, parseMapBack } from './navigation/tabs';
export { type OneAction, useOneAction } from './one-action';
export { Pager } from './pager';
export { usePassingState } from './passing-state';
export {
  CommitTextInput,
  capitals,
  endEditing,
  keepEditing,
  type PendingEdit,
  trackPendingEdit,
  useCommitOnLeave,
  usePendingEdit,
} from './pending-edit';
export { PictureStage, StageNote, StageSpinner } from './picture-stage';
export { ProblemText } from './problem-text';
export { useFactRoom, useWordsRoom } from './room-for-text';
export {
  mouseFirst,
  onComputer,
  onHardwareBack,
  rightClickProps,
  useAnnounce,
  useAnnounceAt,
  useAppActive,
  useDesktop,
  useNarrowWindow,
  useNow,
  useScreenFocused,
  useScreenReader,
  useShortWindow,
  useSidebarNav,
  useTextScale,
  useTightWindow,
} from './screen-hooks';
export { screenRotationAvailable } from './screen-rotation';
export { SearchBox } from './search-box';
export { SecretInput } from './secret-input';
export { SendButton } from './send-button';
export { Chip, ChipChoice, ChipField, ChipRow, optionsHelp } from './settings/chip-choice';
export { Segmented, type SegmentOption, StackedChips, StackedChoice, TapSwitch } from './settings/controls';
export { FieldHeading, GroupBody, SectionHeading, SettingsGroup, type SettingsInfo } from './settings/groups';
export { Meter } from './settings/meter';
export { MiniButton } from './settings/mini-button';
export { NameEntry } from './settings/name-entry';
export { NothingToSet, SettingsPage } from './settings/page';
export { ChoiceRow, NavRow, ToggleRow } from './settings/rows';
export { useShared } from './settings/shared';
export { SmallButton, type SmallButtonProps } from './settings/small-button';
export { StepperRow } from './settings/stepper-row';
export { WideButton } from './settings/wide-button';
export { ActionSheet, Sheet, type SheetAction, useSheetSurface } from './sheet';
export { useShownNavOrder } from './shown-nav-order';
export { StatusBanner } from './status-banner';
export { SymbolGlyph } from './symbol-glyph';
export { SymbolPicker } from './symbol-picker';
export {
  allSymbols,
  canCarryOverlay,
  overlayCharacter,
  overlayTableFor,
  type SymbolEntry,
  searchSymbols,
  symbolInfo,
  symbolLabel,
  symbolShortLabel,
} from './symbols';
export { openAppSettings, openBluetoothSettings, openLocationSettings, systemSettingsOpen } from './system-settings';
export { SHORT_HEADER, SHORT_TITLE_SIZE, TabHeader, TabTitle, useTitleRoom } from './tab-title';
export {
  canShareFile,
  type FileKind,
  formatBytes,
  pickTextFile,
  saveTextToFolder,
  shareTextFile,
  writeTextStreamToFolder,
} from './text-files';
export {
  darkColors,
  fonts,
  lightColors,
  makeStyles,
  radius,
  space,
  type Theme,
  themeFor,
  useTheme,
} from './theme';
export { SchemeProvider } from './theme-provider';
export { TimeBox } from './time-box';
export { TimePickerSheet } from './time-picker-sheet';
export { PRESS_DELAY_MS, Touchable, type TouchableProps } from './touchable';
export { UnreadBadge } from './unread-badge';
export { useAfter } from './use-after';
export { useCopied } from './use-copied';
export { ZoomableImage } from './zoomable-image';
