import { Component, type ReactNode } from 'react'

interface RenderGuardProps {
  children: ReactNode
  onError(error: unknown): void
  /** Stands in for what could not be drawn. */
  fallback?: ReactNode
}

/** Catches what its content throws while it draws, so that everything around it stays. */
export class RenderGuard extends Component<RenderGuardProps, { failed: boolean }> {
  override state = { failed: false }

  static getDerivedStateFromError() {
    return { failed: true }
  }

  override componentDidCatch(error: unknown) {
    this.props.onError(error)
  }

  override render() {
    return this.state.failed ? this.props.fallback : this.props.children
  }
}
