/*
 * Describes two parts of an employee's file as records and as form fields, where the name and the
 * character are the two answers that must be given.
 */
import { type Field, notes, text } from '@/kit/form/fields.ts'

/** What somebody has learnt beside his work, on paper. */
export interface Certificate {
  continue_education_id: number
  cert_name: string
  cert_level: string
  professional_title: string
}
export const certificateFields: Field<Certificate>[] = [
  text('cert_name', '证书名称', { required: true }),
  text('cert_level', '证书等级'),
  text('professional_title', '职称'),
]

/** How somebody sees himself. */
export interface SelfEvaluation {
  character: string
  specialty: string
  learning_ability: string
  working_ability: string
  adapt_ability: string
}
/**
 * Typed on a partial record because the service may answer with no evaluation at all, so the form
 * has to start from an empty object.
 */
export const evaluationFields: Field<Partial<SelfEvaluation>>[] = [
  notes('character', '性格特点', { required: true }),
  notes('specialty', '技能特长'),
  notes('learning_ability', '学习能力'),
  notes('working_ability', '工作能力'),
  notes('adapt_ability', '适应能力'),
]
