import { AuthStore, authService } from '../../core/session';
import { directConversationId } from '../../store';

/** Who is signed in. Kept until `reset`: each message asks for it. */
export class CurrentUserHelper {
  private currentUserId: string | null = null;
  private currentUsername: string | null = null;

  loadUserData(): { userId: string | null; username: string | null } {
    // The stored record is lost when the application is killed soon after the sign-in.
    const user = authService.getCurrentUser() ?? AuthStore.getState().user;
    if (!user) return { userId: null, username: null };
    this.currentUserId = user.id || null;
    this.currentUsername = user.username || null;
    return { userId: this.currentUserId, username: this.currentUsername };
  }

  /** Throws when nobody is signed in. */
  getCurrentUserId(): string {
    const userId = this.currentUserId ?? this.loadUserData().userId;
    if (!userId) throw new Error('User ID not found. User must be logged in.');
    return userId;
  }

  /** Throws when nobody is signed in. */
  getCurrentUsername(): string {
    const username = this.currentUsername ?? this.loadUserData().username;
    if (!username) throw new Error('Username not found. User must be logged in.');
    return username;
  }

  getConversationId(userId: string, otherUserId: string): string {
    return directConversationId(userId, otherUserId);
  }

  reset(): void {
    this.currentUserId = null;
    this.currentUsername = null;
  }
}

export const currentUserHelper = new CurrentUserHelper();
