/** What screens are made of. Files in this folder import each other directly, never from here. */

export type { LongListHandle, ScrollPosition } from '../native/long-list/api';
export { ActionIcon, ActionIconRow, CloseButton } from './action-icon';
export { AVATAR_GUTTER, AVATAR_SIZE, Avatar } from './avatar';
export { BackButton, goBack } from './back-button';
export { Group, Panel, PanelDivider } from './containers';
export { EngineGate } from './engine-gate';
export { type ClockFormatters, useClock, useUnits } from './formats';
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
export { appVersion, docsUrl } from './help/docs-url';
export { ExternalLabel } from './help/external-label';
export { openExternal } from './help/external-links';
export { ForumLink, openForum, useOpenForumLink } from './help/forum-link';
export { InfoTip } from './help/info-tip';
export { LearnMore } from './help/learn-more';
export { HighlightFrame } from './highlight-frame';
export * from './icons';
export { useDraft } from './inputs/draft';
export { NameForm } from './inputs/name-form';
export {
  ascii,
  CommitTextInput,
  capitals,
  endEditing,
  keepEditing,
  type PendingEdit,
  trackPendingEdit,
  useCommitOnLeave,
  usePendingEdit,
} from './inputs/pending-edit';
export { SearchBox } from './inputs/search-box';
export { SecretInput } from './inputs/secret-input';
export { SendButton } from './inputs/send-button';
export { TimeBox } from './inputs/time-box';
export { useLaidOutSize } from './laid-out-size';
export { type LiftReactions, LiftTouch } from './lift-touch';
export { LongList, UnderHead, useLowWindow } from './long-list';
export { motionOn, useMotion, useSystemReducesMotion } from './motion';
export { MotionSetting } from './motion-setting';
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
export { type ConfirmOptions, confirmDialog, noticeDialog } from './overlays/dialogs';
export { ActionSheet, Sheet, type SheetAction, useSheetSurface } from './overlays/sheet';
export { TimePickerSheet } from './overlays/time-picker-sheet';
export { usePassingState } from './passing-state';
export { Pager } from './pictures/pager';
export { PictureStage, StageNote, StageSpinner } from './pictures/picture-stage';
export { ZoomableImage } from './pictures/zoomable-image';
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
  useSmallTextScale,
  useTextScale,
  useTightWindow,
} from './screen-hooks';
export { screenRotationAvailable } from './screen-rotation';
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
export { Callsign, type CallsignProps, ProvenanceBadge } from './text/callsign';
export { clipboardAvailable, copyText } from './text/clipboard';
export { CopyButton } from './text/copy-button';
export { FixedText } from './text/fixed-text';
export { KindTag } from './text/kind-tag';
export { MarkedText } from './text/marked-text';
export { ProblemText } from './text/problem-text';
export { useFactRoom, useWordsRoom } from './text/room-for-text';
export { useCopied } from './text/use-copied';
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
export { PRESS_DELAY_MS, Touchable, type TouchableProps } from './touchable';
export { UnreadBadge } from './unread-badge';
export { useAfter } from './use-after';
