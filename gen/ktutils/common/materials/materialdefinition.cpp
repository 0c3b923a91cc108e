#include "common/materials/materialdefinition.h"

#include "common/expressions/ktexpression.h"

MaterialExpression::MaterialExpression() = default;
MaterialExpression::~MaterialExpression() = default;

MaterialExpression::MaterialExpression(const MaterialExpression& other) {
    *this = other;
}

MaterialExpression& MaterialExpression::operator=(const MaterialExpression& other) {
    expression_ = other.expression_ ? std::make_unique<KTExpressionR>(*other.expression_) : nullptr;
    return *this;
}

void MaterialExpression::SetText(const KTString& text) {
    expression_ = std::make_unique<KTExpressionR>();
    expression_->DeclareParam("x", "", 0, -1);
    expression_->DeclareParam("y", "", 0, -1);
    expression_->DeclareParam("lambda", "um", 0, -1);
    expression_->DeclareParam("T", "Celcius", 0, -1);
    expression_->setExpression(text);
}

double MaterialExpression::operator()(double mx, double my, double lambda, double T) const {
    if (!expression_) return 0;
    for (int position = 1; double argument : {mx, my, lambda, T})
        expression_->paramList[position++].values[0] = argument;
    return expression_->Evaluate();
}

MaterialDefinition::MaterialDefinition() {
    diffPolyT.name = "DIFFUSE_POLYT";
    diffPolyT.xName = "(T-Tref)";
    diffPolyN.name = "DIFFUSE_POLYN";
    diffPolyN.xName = "(N/No)";
}
