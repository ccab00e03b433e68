/** What screens are made of. Files in this folder import each other directly, never from here. */

export { LongList } from '../native/long-list';
export type { LongListHandle, ScrollPosition } from '../native/long-list/api';
export { ActionIcon, ActionIconRow, CloseButton } from './action-icon';
export { AVATAR_GUTTER, Avatar } from './avatar';
export { BackButton, goBack } from './back-button';
export { Callsign, ProvenanceBadge, type ProvenanceSummary } from './callsign';
export { clipboardAvailable, copyText } from './clipboard';
export { Group, Panel, PanelDivider } from './containers';
export { CopyButton } from './copy-button';
export { confirmDialog, noticeDialog } from './dialogs';
export { appVersion } from './docs-url';
export { useDraft } from './draft';
export { ExternalLabel } from './external-label';
export { openExternal } from './external-links';
export { useClock, useUnits } from './formats';
export { ForumLink, openForum, useOpenForumLink } from './forum-link';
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
export { MarkedText } from './marked-text';
export { motionOn, useMotion, useSystemReducesMotion } from './motion';
export { NameForm } from './name-form';
export { useAside, useAsideRoom, useAsideShown, useFullBleed, useSplitLayout } from './navigation/frame';
export { LeadHome } from './navigation/lead-home';
export { NothingSelected } from './navigation/nothing-selected';
export { useShowOnMap } from './navigation/open-tab';
export { pushRow, type RowSelection, routeParam, rowSelection, useRowOpener } from './navigation/rows';
export { type MapBack, parseMapBack } from './navigation/tabs';
export { type OneAction, useOneAction } from './one-action';
export { usePassingState } from './passing-state';
export { CommitTextInput, capitals, endEditing, keepEditing, usePendingEdit } from './pending-edit';
export {
  mouseFirst,
  onComputer,
  onHardwareBack,
  rightClickProps,
  useAnnounce,
  useAppActive,
  useNow,
  useScreenFocused,
  useScreenReader,
  useShortWindow,
} from './screen-hooks';
export { screenRotationAvailable } from './screen-rotation';
export { Chip, ChipChoice, ChipField, ChipRow, optionsHelp } from './settings/chip-choice';
export { Segmented, type SegmentOption, StackedChips, StackedChoice, TapSwitch } from './settings/controls';
export { FieldHeading, GroupBody, SectionHeading, SettingsGroup, type SettingsInfo } from './settings/groups';
export { SettingsPage } from './settings/page';
export { ChoiceRow, NavRow, ToggleRow } from './settings/rows';
export { useShared } from './settings/shared';
export { SmallButton } from './settings/small-button';
export { WideButton } from './settings/wide-button';
export { ActionSheet, Sheet, type SheetAction } from './sheet';
export { StatusBanner } from './status-banner';
export { SymbolGlyph } from './symbol-glyph';
export { SymbolPicker } from './symbol-picker';
export { canCarryOverlay, overlayCharacter, overlayTableFor, symbolLabel } from './symbols';
export { openAppSettings, openBluetoothSettings, openLocationSettings, systemSettingsOpen } from './system-settings';
export { SHORT_HEADER, TabTitle } from './tab-title';
export {
  canShareFile,
  type FileKind,
  formatBytes,
  pickTextFile,
  saveTextToFolder,
  shareTextFile,
  writeTextStreamToFolder,
} from './text-files';
export { fonts, makeStyles, radius, space, type Theme, useTheme } from './theme';
export { SchemeProvider } from './theme-provider';
export { TimePickerSheet } from './time-picker-sheet';
export { Touchable, type TouchableProps } from './touchable';
export { UnreadBadge } from './unread-badge';
export { useCopied } from './use-copied';
export { ZoomableImage } from './zoomable-image';
