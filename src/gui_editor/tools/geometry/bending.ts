import { useRef } from 'react'
import type { StillCompositor } from '@/engine/compositor/types'
import type { Moves } from '@/engine/gpu/moves'
import type { Apart } from '@/engine/gpu/passes'
import { isEmptyMask } from '@/gui_editor/mask/isEmptyMask'
import type { Edit, EditSession } from '@/gui_editor/session/EditSession'
import { useSession } from '@/gui_editor/session/useSession'

/** People and what is behind them, which then stays straight; null where nobody is. */
export const peopleApart = (session: EditSession): Promise<Apart | null> =>
  session.ask(async (vision) => {
    const people = await vision.personMask()
    if (await isEmptyMask(people)) return null
    await vision.eraseMarked(people)
    return { people, behind: await vision.outputPng() }
  })

export interface BendingProps {
  /** With it only people move. */
  apart: Apart | null
  onEdit: (edit: Edit | null) => void
}

/** Answers what shows the picture bent, and keeps it so. Without `changes` it is as it was. */
export function useBending({ apart, onEdit }: BendingProps): (moves: Moves, changes: boolean) => void {
  const session = useSession()
  const told = useRef<{ still: StillCompositor; apart: Apart | null } | null>(null)
  return (moves, changes) => {
    const edit: Edit | null = changes ? (vision) => vision.warp(moves, apart ?? undefined) : null
    onEdit(edit)
    session.preview(edit, (still) => {
      if (told.current?.still !== still || told.current.apart !== apart) {
        still.setApart(apart)
        told.current = { still, apart }
      }
      still.setMoves(moves)
    })
  }
}
