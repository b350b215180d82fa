/**
 * Views that the registrations beside this file show and that don't exist yet. Nothing here runs: who has built
 * one imports it from its own file instead, deletes its line here, and calls the registration in `module.ts`.
 */
import type { ComponentType, ReactNode } from 'react';
import type { ConversationContext } from '../Service/ConversationContext';

type Toolbar = ComponentType<{ icon: ReactNode; conversationContext: ConversationContext }>;

export declare const EmojiToolbar: Toolbar;
export declare const VoiceToolbar: Toolbar;
export declare const ImageToolbar: Toolbar;
export declare const ScreenshotToolbar: Toolbar;
